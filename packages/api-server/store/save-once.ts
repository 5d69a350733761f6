import { requireCurrent } from './current.ts'
import { once, type Request, takeBackAnswers } from './once.ts'
import type { Store } from './store.ts'

/** Numbers rise with each version; a text only says whether it is another one. */
interface Saved {
  id: string
  revision: number | string
}

interface Saving<Row, Answer extends Saved> {
  /** The record that the founder opened; none for a new one. */
  id: string | undefined
  /** The revision of it that was on screen. */
  expectedRevision: Answer['revision'] | undefined
  /** Refuses an id that the workspace doesn't have. */
  find(id: string): Row
  revisionOf(row: Row): Answer['revision']
  /** Makes a new record where none is known. */
  write(known: Row | null): Answer
}

/**
 * Saves a record that the founder opened, or a new one, however often the request comes. A new one whose answer got
 * lost is known by its request id: edited before it is sent again, it changes the record that is there. In either
 * case nothing is written over what another window saved since. Only inside a write.
 */
export function saveOnce<Row, Answer extends Saved>(
  store: Store,
  workspaceId: string,
  procedure: string,
  request: Request,
  { id, expectedRevision, find, revisionOf, write }: Saving<Row, Answer>,
): Answer {
  return once(store, workspaceId, procedure, request, () => {
    const seen = id
      ? { id, revision: expectedRevision }
      : takeBackAnswers<Answer>(store, workspaceId, procedure, request).at(-1)
    if (!seen) return write(null)
    const known = find(seen.id)
    requireCurrent(revisionOf(known), seen.revision)
    return write(known)
  })
}
