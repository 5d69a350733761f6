import type { ActionDefinition } from '@quorvane/operating-contracts'
import type { z } from 'zod'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'

/**
 * Refuses a second change of the same thing outside while the outcome of the first isn't known. Both would find it as
 * it was before, and so a customer would be answered, or a refund paid, twice.
 */
export function requireSettled<Payload extends z.ZodType>(
  store: Store,
  workspaceId: string,
  { type, payload }: ActionDefinition<Payload>,
  isSame: (other: z.output<Payload>) => boolean,
  /** Where the founder sees what became of the first. */
  place: string,
) {
  const open = store.all<{ payload: string; state: string }>(
    `SELECT a.payload, e.state FROM executions e JOIN actions a ON a.id = e.action_id
     WHERE e.workspace_id = ? AND a.type = ? AND e.state IN ('queued', 'running', 'unconfirmed')`,
    workspaceId,
    type,
  )
  const same = open.find(one => {
    const { success, data } = payload.safeParse(JSON.parse(one.payload))
    return success && isSame(data)
  })
  if (same)
    throw new Refusal(
      'CONFLICT',
      same.state === 'unconfirmed'
        ? 'Nobody knows yet whether the last change of this took effect. Say first what you found.'
        : 'Another change of this is on its way. Wait until it is done.',
      undefined,
      place,
    )
}
