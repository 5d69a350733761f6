import { settle } from '../notifications/notify.ts'
import type { Store, Touch } from '../store/store.ts'
import type { ActionRow } from './action-row.ts'
import { tellConversation } from './tell-conversation.ts'

/**
 * What nobody needs to decide any more leaves the queue, and says why; `where` narrows the proposals. Should their agents
 * be set going again, they know that nothing came of it.
 */
export function rejectWaiting(
  store: Store,
  touch: Touch,
  workspaceId: string,
  reason: string,
  where: string,
  ...values: string[]
) {
  const rejected = store.all<ActionRow>(
    `UPDATE actions SET status = 'Rejected', ending = 'not needed', rejection_reason = ?, decided_at = ?
     WHERE workspace_id = ? AND status = 'Pending' AND ${where} RETURNING *`,
    reason,
    store.now().toISOString(),
    workspaceId,
    ...values,
  )
  for (const action of rejected)
    tellConversation(store, touch, action, { what: 'Rejected', text: reason, agent: 'hears later' })
  settle(store, touch, workspaceId, ...rejected.map(({ id }) => id))
}
