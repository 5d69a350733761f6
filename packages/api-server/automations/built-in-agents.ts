// The agents that every workspace has from its first day.
import { randomUUID } from 'node:crypto'
import { type AutomationConfig, cronOfBrief } from '@quorvane/operating-contracts'
import { timezoneOf } from '../account/clock.ts'
import { chooseModel } from '../engine-models.ts'
import type { Store } from '../store/store.ts'
import { nextRun } from './schedule.ts'

const common = { version: 2 as const, ...chooseModel() }
const brief = { version: 1 as const, cadence: 'daily' as const, times: ['07:00'], email: true }

const AGENTS: AutomationConfig[] = [
  {
    ...common,
    name: 'Library',
    kind: 'scheduled',
    cronExpression: '0 6 * * 1',
    library: { version: 1 },
    guidance: `Keep the company's documents true. Compare them with what was decided, finished and learned since the last run. Where a document is out of date, save a new version of it with the reason; where two contradict each other and you can't tell which holds, name both. Where the guidance for agents itself is out of date, propose the change. Write nothing new that nobody will look for. Say in a few lines what you changed and why, or that everything still holds.`,
  },
  {
    ...common,
    name: 'Support',
    kind: 'reactive',
    eventSource: 'cx',
    eventTypes: ['report.created', 'customer.replied'],
    support: { version: 1 },
    guidance: `Investigate the customer's case: what they tried, what happened, and why. Check it against the company's documents and code. Draft an answer in the company's voice that solves the problem or honestly says when it will be solved. Keep what you verified apart from what you assume.`,
  },
  {
    ...common,
    name: 'Brief',
    kind: 'scheduled',
    cronExpression: cronOfBrief(brief),
    brief,
    guidance: `Write my brief; your last message is the brief itself, so save no document for it. Begin with what needs me today, the most urgent first: one line each, with its link, the decision it asks for and what you would choose. Then what moved since the last brief, and what is stuck and why. What has not changed since then comes again only if it still waits for me. Leave out what I can't act on or need not know. When nothing needs me, say so in the first line. It should read in two minutes.`,
  },
]

export function addBuiltInAgents(store: Store, workspaceId: string) {
  const timezone = timezoneOf(store, workspaceId)
  const at = store.now()
  for (const config of AGENTS)
    store.insert('automations', {
      id: randomUUID(),
      workspace_id: workspaceId,
      config: JSON.stringify(config),
      enabled: 1,
      next_run_at: nextRun(config, timezone, at),
      created_at: at.toISOString(),
      updated_at: at.toISOString(),
    })
}

/** For workspaces from before there were automations. */
export function completeBuiltInAgents(store: Store) {
  const bare = store.all<{ id: string }>(
    'SELECT id FROM workspaces w WHERE NOT EXISTS (SELECT 1 FROM automations a WHERE a.workspace_id = w.id)',
  )
  if (bare.length)
    store.write(() => {
      for (const { id } of bare) addBuiltInAgents(store, id)
    })
}
