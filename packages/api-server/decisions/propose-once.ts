import type { Store, Touch } from '../store/store.ts'
import { actionHash } from './action-hash.ts'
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
  { workspaceId, procedure, requestKey, draft }: Request,
  change: () => Proposed<Answer>,
): Answer {
  const last = store.get<{ answer: string }>(
    `SELECT answer FROM request_keys WHERE workspace_id = ? AND procedure = ? AND substr(key, 1, ?) = ?
     ORDER BY rowid DESC LIMIT 1`,
    workspaceId,
    procedure,
    requestKey.length + 1,
    `${requestKey} `,
  )
  const earlier = last && (JSON.parse(last.answer) as Proposed<Answer> & { hash: string })
  const hash = actionHash(draft)
  if (earlier?.hash === hash) return earlier.answer
  const proposed = change()
  if (earlier) {
    const waiting = store.all<{ id: string; mission_id: string | null }>(
      `SELECT id, mission_id FROM actions WHERE id = ? AND status = 'Pending'`,
      earlier.actionId,
    )
    replace(store, touch, workspaceId, waiting)
  }
  store.insert('request_keys', {
    workspace_id: workspaceId,
    procedure,
    key: `${requestKey} ${proposed.actionId}`,
    answer: JSON.stringify({ ...proposed, hash }),
    created_at: store.now().toISOString(),
  })
  return proposed.answer
}
