import type { Store } from '../store/store.ts'

interface Archived {
  id: string
  /** The task above it, with which it goes. */
  goesWith?: string
}

/**
 * Everything that goes when these tasks of an initiative are archived: they, and what then stands below them. `placed`
 * says which tasks have another one above them by then. Those above come first.
 */
export function archivedWith(
  store: Store,
  missionId: string,
  ids: string[],
  placed: Record<string, string | null> = {},
): Archived[] {
  const isNamed = new Set(ids)
  const standing = store
    .all<{ id: string; parent_id: string | null; status: string }>(
      'SELECT id, parent_id, status FROM work_items WHERE mission_id = ? AND is_task = 1 ORDER BY rowid',
      missionId,
    )
    .filter(({ id, status }) => status !== 'cancelled' || isNamed.has(id))
    .map(({ id, parent_id }) => ({ id, above: id in placed ? placed[id] : parent_id }))
  const going = new Map<string, Archived>()
  const take = (id: string, goesWith?: string) => {
    if (going.has(id)) return
    going.set(id, { id, goesWith })
    for (const one of standing) if (one.above === id) take(one.id, id)
  }
  for (const { id, above } of standing) if (isNamed.has(id) && !isNamed.has(above ?? '')) take(id)
  return [...going.values()]
}
