import type { VideoProject } from '@quorvane/api-server'
import type { MediaGenerationRequest, VideoDocument, VideoScene } from '@quorvane/operating-contracts'
import { useEffect, useRef } from 'react'
import { Button, LinkButton } from '../../../components/Button.tsx'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { Section } from '../../../components/Section.tsx'
import type { CreativeLibraryState } from '../../../data/creative.data.ts'
import { useOwnKey } from '../../../data/drafts/own-drafts.ts'
import { mediaSrc } from '../../../lib/media-files.ts'
import { GenerationForm, GenerationReview } from '../../creative/embed.ts'
import { VideoPlayer } from '../player/VideoPlayer.tsx'
import styles from './SceneStage.module.css'
import { storyboardDrafts } from './use-storyboard.ts'

/** What a new take of a scene is asked for with. */
export const takeRequest = (
  projectId: string,
  { title, brief, aspectRatio }: VideoDocument,
  scene: VideoScene,
): Partial<MediaGenerationRequest> => ({
  title: `${title} — ${scene.title}`.slice(0, 160),
  prompt: [brief && `Project direction: ${brief}`, scene.prompt]
    .filter(Boolean)
    .join('\n\n')
    .slice(0, 10_000),
  durationSeconds: scene.durationSeconds,
  aspectRatio,
  studioProjectId: projectId,
  studioSceneId: scene.id,
})

interface Props {
  project: VideoProject
  library: CreativeLibraryState
  /** The request that the open form begins with. */
  asked: Partial<MediaGenerationRequest> | null
  /** The one that is reviewed. */
  generationId: string | null
  closePath: string
  onClose(): void
  onProposed(id: string): void
  refresh(): void
}

/** Asks for a paid take, and reviews one that was asked for, without leaving the storyboard. */
export function TakeGeneration(props: Props) {
  const { project, library, asked, generationId, closePath, onClose, onProposed, refresh } = props
  const top = useRef<HTMLDivElement>(null)
  const shown = asked ? 'form' : generationId
  useEffect(() => {
    if (shown) top.current?.scrollIntoView({ block: 'nearest' })
  }, [shown])
  const draftKey = useOwnKey(storyboardDrafts.name)(project.id)
  const generation = project.generations.find(({ id }) => id === generationId)
  const { aspectRatio } = project.document
  return (
    <div ref={top} className={styles.generation}>
      {asked && (
        <Section
          label="Generate a new take"
          right={
            <Button size="small" variant="quiet" onClick={onClose}>
              Close
            </Button>
          }
        >
          <GenerationForm
            key={asked.studioSceneId}
            studio
            library={library}
            initialRequest={asked}
            draftStorageKey={draftKey && `${draftKey}:generation:${asked.studioSceneId}`}
            onProposed={onProposed}
          />
        </Section>
      )}
      {generation ? (
        <GenerationReview
          key={generation.id}
          generation={generation}
          assets={library.assets}
          connected={library.connected}
          closePath={closePath}
          preview={({ id }) => <VideoPlayer src={mediaSrc(id)} aspectRatio={aspectRatio} />}
        />
      ) : (
        generationId && (
          <div className={styles.waiting}>
            <LoadingIndicator compact label="Loading generation review…" />
            <Button size="small" onClick={refresh}>
              Refresh
            </Button>
            <LinkButton size="small" variant="quiet" to={closePath}>
              Close
            </LinkButton>
          </div>
        )
      )}
    </div>
  )
}
