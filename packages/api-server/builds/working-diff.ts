import type { Store } from '../store/store.ts'

/** What a Build has changed in its folder, as its agent's device last saw it. It may be long, so only its room reads it. */
export const workingDiff = (store: Store, buildId: string): string =>
  store.get<{ diff: string }>('SELECT diff FROM builds WHERE id = ?', buildId)?.diff ?? ''

export const keepWorkingDiff = (
  store: Store,
  { id, workspace_id }: { id: string; workspace_id: string },
  diff: string,
) =>
  store.run(
    'INSERT INTO builds (id, workspace_id, diff) VALUES (?, ?, ?) ON CONFLICT (id) DO UPDATE SET diff = excluded.diff',
    id,
    workspace_id,
    diff,
  )
