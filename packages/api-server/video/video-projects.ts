import { randomUUID } from 'node:crypto'
import {
  ASPECT_RATIOS,
  newVideoDocument,
  type VideoDocument,
  videoDocument,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import { generationsOf } from '../creative/generation.ts'
import { requireMedia } from '../media/attached.ts'
import { mediaOfKinds } from '../media/media-of-kinds.ts'
import { notFound } from '../refusal.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import { once, requestId } from '../store/once.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import type { VideoProject, VideoProjectSummary } from './records.ts'

interface ProjectRow {
  id: string
  document: string
  updated_at: string
}

/** Read again by today's rules, since an earlier version may have written it. */
const documentOf = (row: ProjectRow) => videoDocument.parse(JSON.parse(row.document))

function findProject(store: Store, workspaceId: string, id: string): ProjectRow {
  const row = store.get<ProjectRow>(
    'SELECT * FROM video_projects WHERE id = ? AND workspace_id = ?',
    id,
    workspaceId,
  )
  if (!row) throw notFound('video project')
  return row
}

export const listVideoProjects = inWorkspace.query(({ ctx: { store, workspace } }): VideoProjectSummary[] =>
  store
    .all<ProjectRow>('SELECT * FROM video_projects WHERE workspace_id = ? ORDER BY rowid DESC', workspace.id)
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
    const generations = generationsOf(store, workspace.id, row.id)
    return { id: row.id, document: documentOf(row), updatedAt: row.updated_at, assets, generations }
  })

export const createVideoProject = inWorkspace
  .input(
    z.object({ title: z.string().trim().min(1).max(160), aspectRatio: z.enum(ASPECT_RATIOS), requestId }),
  )
  .mutation(({ ctx: { store, workspace }, input }): { id: string } =>
    store.write(() =>
      once(store, workspace.id, 'createVideoProject', input, () => {
        const id = randomUUID()
        const at = store.now().toISOString()
        store.insert('video_projects', {
          id,
          workspace_id: workspace.id,
          document: JSON.stringify(newVideoDocument(input.title, input.aspectRatio)),
          created_at: at,
          updated_at: at,
        })
        return { id }
      }),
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
    store.write(() => {
      const { revision } = documentOf(findProject(store, workspace.id, input.projectId))
      requireCurrent(revision, input.expectedRevision)
      requireMedia(store, workspace.id, mediaOf(input.document))
      const document = { ...input.document, revision: revision + 1 }
      store.run(
        'UPDATE video_projects SET document = ?, updated_at = ? WHERE id = ?',
        JSON.stringify(document),
        store.now().toISOString(),
        input.projectId,
      )
      return { document }
    }),
  )

const mediaOf = ({ soundtrackMediaId, scenes }: VideoDocument) => [
  ...new Set(
    [soundtrackMediaId, ...scenes.flatMap(scene => [scene.selectedMediaId, ...scene.mediaIds])].filter(
      id => id !== null,
    ),
  ),
]
