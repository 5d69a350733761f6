// Cuts of a run's candidates. A device renders them; the film enters the library like any other.
import type { VideoDocument } from '@quorvane/operating-contracts'
import type { Store } from '../store/store.ts'
import type { CreativeRender } from './records.ts'

export interface RenderRow {
  id: string
  workspace_id: string
  run_id: string
  project_id: string
  project_version_id: string
  /** As it was when the cut was asked for. */
  document: string
  status: CreativeRender['status']
  media_id: string | null
  review_id: string | null
  /** What its agent wrote to be posted with it. */
  post_text: string | null
  error: string | null
  device_id: string | null
  /** How many devices took it up. */
  tries: number
  created_at: string
}

export const nameOfCut = ({ document }: Pick<RenderRow, 'document'>) =>
  (JSON.parse(document) as VideoDocument).title || 'Untitled video'

export const rendersOf = (store: Store, runId: string): CreativeRender[] =>
  store.all<RenderRow>('SELECT * FROM creative_renders WHERE run_id = ? ORDER BY rowid', runId).map(row => ({
    id: row.id,
    projectId: row.project_id,
    projectVersionId: row.project_version_id,
    status: row.status,
    mediaId: row.media_id,
    reviewId: row.review_id,
    postText: row.post_text,
    error: row.error,
  }))

/** Which of these films were corrected since, each with the latest cut that was accepted in its place. */
export const correctedCuts = (store: Store, workspaceId: string, mediaIds: string[]) =>
  new Map(
    store
      .all<{ film: string; latest: string | null }>(
        `SELECT c.media_id AS film, (SELECT media_id FROM creative_renders later
           WHERE later.run_id = c.run_id AND later.project_id = c.project_id AND later.rowid > c.rowid
             AND later.review_id IS NOT NULL ORDER BY later.rowid DESC LIMIT 1) AS latest
         FROM creative_renders c WHERE c.workspace_id = ? AND c.media_id IN (SELECT value FROM json_each(?))`,
        workspaceId,
        JSON.stringify(mediaIds),
      )
      .flatMap(({ film, latest }) => (latest ? [[film, latest] as const] : [])),
  )
