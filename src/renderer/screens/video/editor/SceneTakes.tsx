import type { CreativeGeneration, MediaRecord } from '@quorvane/api-server'
import type { VideoScene } from '@quorvane/operating-contracts'
import type { ReactNode } from 'react'
import { Button } from '../../../components/Button.tsx'
import { Section } from '../../../components/Section.tsx'
import { StudioSelect } from '../../../components/StudioSelect.tsx'
import { GenerationState } from '../../creative/embed.ts'
import { Still } from '../player/Still.tsx'
import styles from './SceneStage.module.css'

interface Props {
  scene: VideoScene
  assets: MediaRecord[]
  /** Of the whole project. */
  generations: CreativeGeneration[]
  disabled: boolean
  choose(mediaId: string): void
  /** Opens what was asked of fal. */
  review(generationId: string): void
  right: ReactNode
}

/** What a scene can be made of: its takes, and the paid ones that were asked for. */
export function SceneTakes({ scene, assets, generations, disabled, choose, review, right }: Props) {
  const requests = generations.filter(({ request }) => request.studioSceneId === scene.id)
  const ids = [...scene.mediaIds, ...requests.map(({ mediaId }) => mediaId)]
  const videos = assets.filter(({ mimeType }) => mimeType.startsWith('video/'))
  const takes = videos.filter(({ id }) => ids.includes(id))
  const others = videos.filter(({ id }) => !ids.includes(id))
  return (
    <Section
      label={`Takes ${takes.length}`}
      name="Scene takes"
      right={
        <>
          {others.length > 0 && (
            <StudioSelect
              ariaLabel="Use existing video"
              placeholder="Use existing video"
              size="chip"
              value=""
              disabled={disabled}
              options={others.map(({ id, title }) => ({ value: id, label: title }))}
              onChange={choose}
            />
          )}
          {right}
        </>
      }
    >
      {takes.length === 0 && <p className={styles.quiet}>No takes yet.</p>}
      <ul className={styles.takes}>
        {takes.map(({ id, title }, index) => (
          <li key={id}>
            <button
              type="button"
              aria-pressed={id === scene.selectedMediaId}
              disabled={disabled}
              className={styles.take}
              onClick={() => choose(id)}
            >
              <Still mediaId={id} />
              <span className={styles.title} title={title}>
                {title}
              </span>
              <span className={styles.place}>
                {id === scene.selectedMediaId ? 'Selected take' : `Take ${index + 1}`}
              </span>
            </button>
          </li>
        ))}
      </ul>
      {requests.map(({ id, request, state }) => (
        <div key={id} className={styles.request}>
          <span title={request.title}>{request.title}</span>
          <GenerationState state={state} />
          <Button size="small" disabled={disabled} onClick={() => review(id)}>
            {state === 'Pending' ? 'Review' : 'Details'}
          </Button>
        </div>
      ))}
    </Section>
  )
}
