// The agents that every workspace has from its first day.
import { randomUUID } from 'node:crypto'
import { type AutomationConfig, cronOfBrief } from '@quorvane/operating-contracts'
import { timezoneOf } from '../account/clock.ts'
import { chooseModel } from '../engine-models.ts'
import type { Store } from '../store/store.ts'
import { type AutomationRow, configOf, purposeOf } from './automation.ts'
import { nextRun } from './schedule.ts'

const common = { version: 2 as const, ...chooseModel() }
const brief = { version: 1 as const, cadence: 'daily' as const, times: ['07:00'], email: true }
const weekly = {
  version: 1 as const,
  cadence: 'weekly' as const,
  day: 'monday' as const,
  time: '08:00',
  email: true,
}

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
  {
    ...common,
    name: 'Weekly brief',
    kind: 'scheduled',
    cronExpression: cronOfBrief(weekly),
    brief: weekly,
    guidance: `Write my weekly brief; your last message is the brief itself, so save no document for it. Say in two sentences how the week went. Then how each initiative moved towards its outcome, what the company's numbers did and why, and what customers wrote more than once. End with the one to three things that would matter most next week, each with its link and what you would do. Leave out what I decided and saw myself. It should read in five minutes.`,
  },
]

/** Wanted from the first day; a look back at the week is for founders who ask for it. */
const isOnAtFirst = (config: AutomationConfig) => purposeOf(config) !== 'weekly'

export function addBuiltInAgents(store: Store, workspaceId: string, agents = AGENTS) {
  const timezone = timezoneOf(store, workspaceId)
  const at = store.now()
  for (const config of agents) {
    const isOn = isOnAtFirst(config)
    store.insert('automations', {
      id: randomUUID(),
      workspace_id: workspaceId,
      config: JSON.stringify(config),
      enabled: isOn ? 1 : 0,
      tool_chosen: 0,
      next_run_at: isOn ? nextRun(config, timezone, at) : null,
      created_at: at.toISOString(),
      updated_at: at.toISOString(),
    })
  }
}

/** For workspaces from before there were automations, or some of these. */
export function completeBuiltInAgents(store: Store) {
  for (const { id } of store.all<{ id: string }>('SELECT id FROM workspaces')) {
    const known = store
      .all<AutomationRow>('SELECT * FROM automations WHERE workspace_id = ?', id)
      .map(row => purposeOf(configOf(row)))
    const missing = AGENTS.filter(config => !known.includes(purposeOf(config)))
    if (missing.length) store.write(() => addBuiltInAgents(store, id, missing))
  }
}
