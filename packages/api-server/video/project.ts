import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import { type VideoDocument, videoDocument } from '@quorvane/operating-contracts'
import { happened } from '../happenings/happening.ts'
import { requireMedia } from '../media/attached.ts'
import { notFound } from '../refusal.ts'
import type { Store, Touch } from '../store/store.ts'

export interface ProjectRow {
  id: string
  /** The production that it is a candidate of. */
  run_id: string | null
  document: string
  updated_at: string
}

/** Read again by today's rules, since an earlier version may have written it. */
export const documentOf = (row: ProjectRow) => videoDocument.parse(JSON.parse(row.document))

export function findProject(store: Store, workspaceId: string, id: string): ProjectRow {
  const row = store.get<ProjectRow>(
    'SELECT * FROM video_projects WHERE id = ? AND workspace_id = ?',
    id,
    workspaceId,
  )
  if (!row) throw notFound('video project')
  return row
}

/** `runId` names the production that it is a candidate of. */
export function createProject(
  store: Store,
  touch: Touch,
  workspaceId: string,
  document: VideoDocument,
  runId: string | null = null,
): string {
  requireMedia(store, workspaceId, mediaOf(document))
  const id = randomUUID()
  const at = store.now().toISOString()
  store.insert('video_projects', {
    id,
    workspace_id: workspaceId,
    run_id: runId,
    document: JSON.stringify(document),
    created_at: at,
    updated_at: at,
  })
  touch({ workspaceId, entity: 'video', id })
  return id
}

/** Whoever calls has checked the revision on which the change was made. */
export function saveProject(
  store: Store,
  touch: Touch,
  workspaceId: string,
  id: string,
  changed: VideoDocument,
): VideoDocument {
  requireMedia(store, workspaceId, mediaOf(changed))
  const earlier = documentOf(findProject(store, workspaceId, id))
  const document = { ...changed, revision: earlier.revision + 1 }
  store.run(
    'UPDATE video_projects SET document = ?, updated_at = ? WHERE id = ?',
    JSON.stringify(document),
    store.now().toISOString(),
    id,
  )
  touch({ workspaceId, entity: 'video', id })
  happened(store, touch, 'video', 'changed', { id, workspace_id: workspaceId, before: earlier })
  const left = document.scenes.map(scene => scene.id)
  for (const scene of earlier.scenes)
    if (!left.includes(scene.id))
      happened(store, touch, 'scene', 'removed', { id: scene.id, workspace_id: workspaceId, projectId: id })
  return document
}

/**
 * Its name, the founder's notes and the takes beside the chosen ones change nothing of what was rendered. What a scene is to
 * show does: its agent makes it anew.
 */
export const isSameFilm = (one: VideoDocument, other: VideoDocument) =>
  isDeepStrictEqual(filmOf(one), filmOf(other))

const filmOf = (document: VideoDocument): VideoDocument => ({
  ...document,
  revision: 0,
  title: '',
  brief: '',
  scenes: document.scenes.map(scene => ({ ...scene, mediaIds: [] })),
})

const mediaOf = ({ soundtrackMediaId, scenes }: VideoDocument) => [
  ...new Set(
    [soundtrackMediaId, ...scenes.flatMap(scene => [scene.selectedMediaId, ...scene.mediaIds])].filter(
      id => id !== null,
    ),
  ),
]
