import type { Store } from '../store/store.ts'
import { documentOf, type ProjectRow } from '../video/project.ts'
import type { CreativeCandidate } from './records.ts'

/** Every save gives a candidate another version, whoever made it. */
export const versionOf = (projectId: string, revision: number) => `${projectId}@${revision}`

export const candidatesOf = (store: Store, runId: string): CreativeCandidate[] =>
  store.all<ProjectRow>('SELECT * FROM video_projects WHERE run_id = ? ORDER BY rowid', runId).map(row => {
    const document = documentOf(row)
    return { id: row.id, versionId: versionOf(row.id, document.revision), document }
  })

export const hasFootage = ({ document }: CreativeCandidate) =>
  document.scenes.some(({ selectedMediaId }) => selectedMediaId)
