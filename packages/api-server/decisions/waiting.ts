import type { ActionDefinition } from '@quorvane/operating-contracts'
import type { z } from 'zod'
import type { Store } from '../store/store.ts'
import type { ActionRow } from './action-row.ts'

/** What waits for the founder's yes, of one type. */
export const waitingOf = <Payload extends z.ZodType>(
  store: Store,
  workspaceId: string,
  { type }: ActionDefinition<Payload>,
) =>
  store
    .all<ActionRow>(
      `SELECT * FROM actions WHERE workspace_id = ? AND status = 'Pending' AND type = ?`,
      workspaceId,
      type,
    )
    .map(action => ({ ...action, payload: JSON.parse(action.payload) as z.output<Payload> }))
