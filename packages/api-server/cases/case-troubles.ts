import { counted } from '@quorvane/operating-contracts'
import type { Store } from '../store/store.ts'
import type { Trouble } from '../troubles/records.ts'
import { nameOfCase } from './case.ts'
import { importOf, isStuck, supportSourcesInUse } from './import-cases.ts'
import { IS_SUPPORT, LATEST_LOOK } from './investigation.ts'
import { customerWaits } from './needs-founder.ts'

/** Customers who wait for an answer, and into whose case the support agent looked in vain: it won't look again by itself. */
export function caseTroubles(store: Store, workspaceId: string): Trouble[] {
  const failed = store.all<{ id: string; error: string | null }>(
    `SELECT s.id, r.error FROM cases s JOIN runs r ON r.rowid = ${LATEST_LOOK}
     WHERE s.workspace_id = ? AND ${customerWaits('s')} AND r.status = 'Failed'
       AND NOT EXISTS (SELECT 1 FROM automation_events e JOIN automations a ON a.id = e.automation_id AND ${IS_SUPPORT}
         WHERE a.enabled = 1 AND e.conversation_id IS NULL AND e.payload ->> 'caseId' = s.id) ORDER BY s.rowid`,
    workspaceId,
  )
  const [first] = failed
  if (!first) return []
  const isOne = failed.length === 1
  return [
    {
      id: 'failed-investigations',
      title: `Support could not look into ${isOne ? `“${nameOfCase(store, first.id)}”` : counted(failed.length, 'case')}`,
      detail: first.error ?? 'The agent broke off.',
      route: isOne ? `/operations/cases/${first.id}` : '/operations',
      actionLabel: isOne ? 'Open case' : 'Open support inbox',
    },
  ]
}

/** Customers write and nothing comes in, though the connection as such stands: what is wrong there is told with it. */
export const importTroubles = (store: Store, workspaceId: string): Trouble[] =>
  supportSourcesInUse(store, workspaceId).flatMap(({ connection: { id }, address, name }) => {
    const { last_error, paused } = importOf(store, workspaceId, address) ?? {}
    if (!last_error || paused || !isStuck(id)) return []
    return [
      {
        id: `import-${id}`,
        title: `What customers write to ${name} doesn’t come in`,
        detail: last_error,
        route: '/operations',
        actionLabel: 'Open support inbox',
      },
    ]
  })
