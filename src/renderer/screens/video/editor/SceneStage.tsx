import type { VideoProject } from '@quorvane/api-server'
import type { MediaGenerationRequest } from '@quorvane/operating-contracts'
import { useState } from 'react'
import { useSearchParams } from 'react-router'
import { Button } from '../../../components/Button.tsx'
import { FileButton } from '../../../conversation/attachments/FileButton.tsx'
import { useCreativeLibrary } from '../../../data/creative.data.ts'
import { mediaSrc } from '../../../lib/media-files.ts'
import { useScope } from '../../../lib/scope.ts'
import { ConnectFal } from '../ConnectFal.tsx'
import { VideoPlayer } from '../player/VideoPlayer.tsx'
import { ACCEPTED_MEDIA } from '../video.data.ts'
import styles from './SceneStage.module.css'
import { SceneTakes } from './SceneTakes.tsx'
import { TakeGeneration, takeRequest } from './TakeGeneration.tsx'
import type { Storyboard } from './use-storyboard.ts'

interface Props {
  project: VideoProject
  storyboard: Storyboard
  disabled: boolean
  importing: boolean
  onFile(file: File): void
  /** Reads the project again. */
  refresh(): void
}

/** The open scene as it will play, and the takes that it may be made of. */
export function SceneStage({ project, storyboard, disabled, importing, onFile, refresh }: Props) {
  const { document, scene, chooseTake } = storyboard
  const [query, setQuery] = useSearchParams()
  const [asked, setAsked] = useState<Partial<MediaGenerationRequest> | null>(null)
  const isHere = useScope()
  const creative = useCreativeLibrary()
  const library = { ...creative, assets: merged(creative.assets, project.assets) }
  // Another scene closes the form; what was typed in it waits.
  if (asked && asked.studioSceneId !== scene?.id) setAsked(null)
  const show = (generation?: string) =>
    setQuery({ ...(scene && { scene: scene.id }), ...(generation && { generation }) }, { replace: true })

  /** A request belongs to the storyboard as it is saved. */
  async function generate() {
    if (!scene) return
    const request = takeRequest(project.id, document, scene)
    const stillHere = isHere()
    if (storyboard.isDirty && !(await storyboard.save())) return
    if (!stillHere()) return
    setAsked(request)
    show()
  }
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
      <div className={styles.buttons}>
        <Button
          variant="primary"
          takesFields
          disabled={disabled || !scene || storyboard.newer !== null || !library.connected}
          onClick={() => void generate()}
        >
          Generate take
        </Button>
        {!scene && <Import disabled={disabled} importing={importing} onFile={onFile} />}
        {!library.connected && (
          <span className={styles.quiet}>
            <ConnectFal />
          </span>
        )}
      </div>
      {scene && (
        <SceneTakes
          scene={scene}
          assets={library.assets}
          generations={project.generations}
          disabled={disabled}
          choose={chooseTake}
          review={id => {
            setAsked(null)
            show(id)
          }}
          right={<Import disabled={disabled} importing={importing} onFile={onFile} />}
        />
      )}
      <p className={styles.quiet}>
        Exports run up to five minutes, as MP4 where this device supports it and WebM otherwise.
      </p>
      <TakeGeneration
        project={project}
        library={library}
        asked={asked}
        generationId={query.get('generation')}
        closePath={`/video/${encodeURIComponent(project.id)}${scene ? `?scene=${encodeURIComponent(scene.id)}` : ''}`}
        onClose={() => setAsked(null)}
        onProposed={id => {
          setAsked(null)
          refresh()
          show(id)
        }}
        refresh={refresh}
      />
    </>
  )
}

const Import = ({ disabled, importing, onFile }: Pick<Props, 'disabled' | 'importing' | 'onFile'>) => (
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
)

const merged = (one: VideoProject['assets'], other: VideoProject['assets']) => [
  ...new Map([...one, ...other].map(asset => [asset.id, asset])).values(),
]
