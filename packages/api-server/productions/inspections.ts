// What an agent looked at, on record: it can't call good what it never saw.
import { randomUUID } from 'node:crypto'
import type { Store } from '../store/store.ts'
import type { CreativeRunRow } from './run.ts'

export function saveInspection(
  store: Store,
  run: CreativeRunRow,
  mediaId: string,
  atSeconds: number[],
): string {
  const id = randomUUID()
  store.write(() =>
    store.insert('creative_inspections', {
      id,
      workspace_id: run.workspace_id,
      run_id: run.id,
      media_id: mediaId,
      at_seconds: JSON.stringify(atSeconds),
      created_at: store.now().toISOString(),
    }),
  )
  return id
}

/** The receipts of all looks at these films. */
export const inspectionsOf = (store: Store, runId: string, mediaIds: string[]): string[] =>
  store
    .all<{ id: string }>(
      `SELECT id FROM creative_inspections WHERE run_id = ? AND media_id IN (SELECT value FROM json_each(?))
       ORDER BY rowid`,
      runId,
      JSON.stringify(mediaIds),
    )
    .map(({ id }) => id)
