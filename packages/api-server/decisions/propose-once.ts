import { once, takeBackAnswers } from '../store/once.ts'
import type { Store, Touch } from '../store/store.ts'
import { replace } from './propose.ts'

interface Proposed<Answer> {
  actionId: string
  answer: Answer
}

interface Request {
  workspaceId: string
  procedure: string
  /** The same for all that one composer asks. */
  requestKey: string
  draft: unknown
}

/**
 * Proposes a draft once, however often its request comes. One that was changed since comes from a founder who never
 * heard of the first proposal, so it takes that one's place.
 */
export function proposeOnce<Answer>(
  store: Store,
  touch: Touch,
  { workspaceId, procedure, requestKey: requestId, draft }: Request,
  /** Hears whether an earlier one of this request still waits, which this replaces. */
  change: (replacesOwn: boolean) => Proposed<Answer>,
): Answer {
  const request = { requestId, draft }
  return once(store, workspaceId, procedure, request, () => {
    const earlier = takeBackAnswers<Proposed<Answer>>(store, workspaceId, procedure, request)
    const waiting = store.all<{ id: string; mission_id: string | null }>(
      `SELECT id, mission_id FROM actions WHERE status = 'Pending' AND id IN (SELECT value FROM json_each(?))`,
      JSON.stringify(earlier.map(({ actionId }) => actionId)),
    )
    const proposed = change(waiting.length > 0)
    replace(store, touch, workspaceId, waiting)
    return proposed
  }).answer
}
