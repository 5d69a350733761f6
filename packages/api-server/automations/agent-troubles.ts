// Agents that stand still although they are on: their tool serves nobody for now, or their last run broke off.
import { counted } from '@quorvane/operating-contracts'
import type { Store } from '../store/store.ts'
import type { Trouble } from '../troubles/records.ts'
import { IS_AUTOMATION } from './automation.ts'

interface Resting {
  name: string
  because: string
  customers: number
}

/** The automation `a` has something to do that its tool keeps it from. */
const STANDS_STILL = `(a.rests_until IS NOT NULL AND (ifnull(a.next_run_at <= a.rests_until, 0) OR EXISTS
  (SELECT 1 FROM automation_events e WHERE e.automation_id = a.id AND e.conversation_id IS NULL)))`

const restingAgents = (store: Store, workspaceId: string) =>
  store.all<Resting>(
    `SELECT a.config ->> '$.name' AS name, ifnull(a.rests_because, '') AS because,
       count(DISTINCT e.payload ->> 'caseId') AS customers
     FROM automations a LEFT JOIN automation_events e ON e.automation_id = a.id AND e.conversation_id IS NULL
     WHERE a.workspace_id = ? AND a.enabled = 1 AND ${STANDS_STILL} GROUP BY a.id ORDER BY a.rowid`,
    workspaceId,
  )

const LIST = new Intl.ListFormat('en')
const MOST_NAMES = 3

/** One for all of them: most share a tool, and what mends it is the same. */
export function restingTroubles(store: Store, workspaceId: string): Trouble[] {
  const resting = restingAgents(store, workspaceId)
  if (!resting.length) return []
  const names = resting.map(({ name }) => `“${name}”`)
  const who = names.length > MOST_NAMES ? counted(names.length, 'agent') : LIST.format(names)
  const customers = Math.max(...resting.map(agent => agent.customers))
  const [wait, go] = names.length === 1 ? ['waits', 'It goes'] : ['wait', 'They go']
  return [
    {
      id: 'resting-agents',
      title: `${who} ${wait} for ${names.length === 1 ? 'its' : 'their'} agent tool`,
      detail: [
        ...new Set(resting.map(({ because }) => because)),
        customers > 0 &&
          `${counted(customers, 'customer')} ${customers === 1 ? 'waits' : 'wait'} for a look.`,
        `${go} on without you once that is over.`,
      ]
        .filter(Boolean)
        .join(' '),
      route: '/automations',
      actionLabel: 'Open automations',
    },
  ]
}

/**
 * Whose last run broke off, until it is taken up again or another begins. What customers wait for is told with their
 * cases.
 */
export const failedAgents = (store: Store, workspaceId: string): Trouble[] =>
  store
    .all<{ id: string; name: string; runId: string; error: string | null }>(
      `SELECT a.id, a.config ->> '$.name' AS name, r.id AS runId, r.error FROM automations a JOIN runs r ON r.rowid = (
         SELECT max(r.rowid) FROM runs r JOIN conversations c ON c.id = r.conversation_id
         WHERE c.subject_id = a.id)
       WHERE a.workspace_id = ? AND a.enabled = 1 AND NOT ${STANDS_STILL} AND r.status = 'Failed'
         AND a.config -> '$.support' IS NULL AND ${IS_AUTOMATION} ORDER BY a.rowid`,
      workspaceId,
    )
    .map(({ id, name, runId, error }) => ({
      id: `agent-${id}`,
      title: `“${name}” broke off`,
      detail: error ?? 'Its last run ended without a result.',
      route: `/automations/runs/${runId}`,
      actionLabel: 'Open run',
    }))
