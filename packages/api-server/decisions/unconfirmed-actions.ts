import type { Store } from '../store/store.ts'
import type { Trouble } from '../troubles/records.ts'

/** What may have happened outside, from the moment when the founder was asked to look until they say what they found. */
export const unconfirmedActions = (store: Store, workspaceId: string): Trouble[] =>
  store
    .all<Omit<Trouble, 'actionLabel'>>(
      `SELECT e.id, n.title, n.body AS detail, n.route FROM executions e JOIN notifications n ON n.waits_for = e.id
       WHERE e.workspace_id = ? AND e.state = 'unconfirmed' GROUP BY e.id ORDER BY e.rowid`,
      workspaceId,
    )
    .map(trouble => ({ ...trouble, actionLabel: 'Say what you found' }))
