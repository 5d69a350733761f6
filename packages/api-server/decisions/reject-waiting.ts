import { settle } from '../notifications/notify.ts'
import type { Store, Touch } from '../store/store.ts'

/** What nobody needs to decide any more leaves the queue, and says why; `where` narrows the proposals. */
export function rejectWaiting(
  store: Store,
  touch: Touch,
  workspaceId: string,
  reason: string,
  where: string,
  ...values: string[]
) {
  const rejected = store.all<{ id: string; mission_id: string | null }>(
    `UPDATE actions SET status = 'Rejected', rejection_reason = ?, decided_at = ?
     WHERE workspace_id = ? AND status = 'Pending' AND ${where} RETURNING id, mission_id`,
    reason,
    store.now().toISOString(),
    workspaceId,
    ...values,
  )
  for (const { id, mission_id: missionId } of rejected)
    touch({ workspaceId, entity: 'action', id, missionId })
  settle(store, touch, workspaceId, ...rejected.map(({ id }) => id))
}
