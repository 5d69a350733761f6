import type { MediaRecord } from '@quorvane/api-server'
import { Section } from '../../../components/Section.tsx'
import { StudioSelect } from '../../../components/StudioSelect.tsx'
import { FileButton } from '../../../conversation/attachments/FileButton.tsx'
import { mediaSrc } from '../../../lib/media-files.ts'
import { Still } from '../player/Still.tsx'
import { VideoPlayer } from '../player/VideoPlayer.tsx'
import { ACCEPTED_MEDIA } from '../video.data.ts'
import styles from './SceneStage.module.css'
import type { Storyboard } from './use-storyboard.ts'

interface Props {
  storyboard: Storyboard
  assets: MediaRecord[]
  disabled: boolean
  importing: boolean
  onFile(file: File): void
}

/** The open scene as it will play, and the takes that it may be made of. */
export function SceneStage({ storyboard, assets, disabled, importing, onFile }: Props) {
  const { document, scene, chooseTake } = storyboard
  const videos = assets.filter(({ mimeType }) => mimeType.startsWith('video/'))
  const takes = videos.filter(({ id }) => scene?.mediaIds.includes(id))
  const others = videos.filter(({ id }) => !scene?.mediaIds.includes(id))
  return (
    <>
      {scene?.selectedMediaId ? (
        <VideoPlayer
          key={`${scene.id} ${scene.selectedMediaId}`}
          src={mediaSrc(scene.selectedMediaId)}
          aspectRatio={document.aspectRatio}
          caption={scene.caption}
          start={scene.trimStartSeconds}
          end={scene.trimEndSeconds}
          volume={scene.volume}
        />
      ) : (
        <p className={styles.nothing}>{scene ? 'No take selected.' : 'No scenes yet.'}</p>
      )}
      <Section
        label={`Takes ${takes.length || ''}`}
        right={
          <>
            {scene && others.length > 0 && (
              <StudioSelect
                ariaLabel="Use existing video"
                placeholder="Use existing video"
                size="chip"
                value=""
                disabled={disabled}
                options={others.map(({ id, title }) => ({ value: id, label: title }))}
                onChange={chooseTake}
              />
            )}
            <FileButton
              label="Import video or soundtrack"
              tooltip="MP4, WebM, MP3, WAV or M4A, up to 50 MB"
              accept={ACCEPTED_MEDIA}
              single
              disabled={disabled}
              onFiles={([file]) => file && onFile(file)}
            >
              {importing ? 'Importing…' : 'Import media'}
            </FileButton>
          </>
        }
      >
        {scene && takes.length === 0 && <p className={styles.quiet}>No takes yet.</p>}
        <ul className={styles.takes}>
          {takes.map(({ id, title }, index) => (
            <li key={id}>
              <button
                type="button"
                aria-pressed={id === scene?.selectedMediaId}
                disabled={disabled}
                className={styles.take}
                onClick={() => chooseTake(id)}
              >
                <Still mediaId={id} />
                <span className={styles.title} title={title}>
                  {title}
                </span>
                <span className={styles.place}>
                  {id === scene?.selectedMediaId ? 'Selected take' : `Take ${index + 1}`}
                </span>
              </button>
            </li>
          ))}
        </ul>
      </Section>
      <p className={styles.quiet}>
        Exports run up to five minutes, as MP4 where this device supports it and WebM otherwise.
      </p>
    </>
  )
}
