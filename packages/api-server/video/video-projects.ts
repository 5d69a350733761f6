import {
  ASPECT_RATIOS,
  newVideoDocument,
  type VideoDocument,
  videoDocument,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import { generationsOf } from '../creative/generation.ts'
import { mediaOfKinds } from '../media/media-of-kinds.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import { once, requestId } from '../store/once.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { createProject, documentOf, findProject, type ProjectRow, saveProject } from './project.ts'
import type { VideoProject, VideoProjectSummary } from './records.ts'

/** Those of the founder's own; a production shows its candidates itself. */
export const listVideoProjects = inWorkspace.query(({ ctx: { store, workspace } }): VideoProjectSummary[] =>
  store
    .all<ProjectRow>(
      'SELECT * FROM video_projects WHERE workspace_id = ? AND run_id IS NULL ORDER BY rowid DESC',
      workspace.id,
    )
    .map(row => {
      const { title, aspectRatio, scenes } = documentOf(row)
      return { id: row.id, title, aspectRatio, sceneCount: scenes.length, updatedAt: row.updated_at }
    }),
)

export const getVideoProject = inWorkspace
  .input(z.object({ projectId: idOf('video_projects') }))
  .query(({ ctx: { store, workspace }, input }): VideoProject => {
    const row = findProject(store, workspace.id, input.projectId)
    const assets = mediaOfKinds(store, workspace.id, ['video', 'audio'])
    const generations = generationsOf(store, workspace.id, { projectId: row.id })
    return { id: row.id, document: documentOf(row), updatedAt: row.updated_at, assets, generations }
  })

export const createVideoProject = inWorkspace
  .input(
    z.object({ title: z.string().trim().min(1).max(160), aspectRatio: z.enum(ASPECT_RATIOS), requestId }),
  )
  .mutation(({ ctx: { store, workspace }, input }): { id: string } =>
    store.write(touch =>
      once(store, workspace.id, 'createVideoProject', input, () => ({
        id: createProject(store, touch, workspace.id, newVideoDocument(input.title, input.aspectRatio)),
      })),
    ),
  )

export const saveVideoProject = inWorkspace
  .input(
    z.object({
      projectId: idOf('video_projects'),
      expectedRevision: seenRevision,
      document: videoDocument,
    }),
  )
  .mutation(({ ctx: { store, workspace }, input }): { document: VideoDocument } =>
    store.write(touch => {
      const { revision } = documentOf(findProject(store, workspace.id, input.projectId))
      requireCurrent(revision, input.expectedRevision)
      return { document: saveProject(store, touch, workspace.id, input.projectId, input.document) }
    }),
  )
