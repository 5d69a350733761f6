// The built-in support agent looks into a case by itself when something new stands in it, and so do the founder's own
// agents that listen to its source.
import { randomUUID } from 'node:crypto'
import { builtInOf, DAY_MS } from '@quorvane/operating-contracts'
import { type AutomationRow, configOf } from '../automations/automation.ts'
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import type { CaseRow } from './case.ts'
import { endWait } from './case-events.ts'
import { supportSourcesOf } from './known-sources.ts'

export const supportAgentsOf = (store: Store, workspaceId: string) =>
  store
    .all<AutomationRow>('SELECT * FROM automations WHERE workspace_id = ? ORDER BY rowid', workspaceId)
    .filter(row => builtInOf(configOf(row)) === 'support')

/** A customer wrote. */
const WORDS = ['report.created', 'customer.replied'] as const
/** "check_back": the agent itself asked to be reminded. "investigate": the founder asked for it. */
const ALL = [...WORDS, 'check_back', 'investigate'] as const

type Look = (typeof ALL)[number]
type Place = Pick<CaseRow, 'id' | 'workspace_id'>

const letGo = (store: Store, { id, workspace_id }: Place, types: readonly Look[]) =>
  store.run(
    `DELETE FROM automation_events WHERE conversation_id IS NULL AND payload ->> 'caseId' = ?
     AND type IN (SELECT value FROM json_each(?)) AND automation_id IN (SELECT value FROM json_each(?))`,
    id,
    JSON.stringify(types),
    JSON.stringify(supportAgentsOf(store, workspace_id).map(agent => agent.id)),
  )

/** Nothing that waited for the support agent in a closed case needs a look any more. */
export const letGoOfLooks = (store: Store, place: Place) => letGo(store, place, ALL)

/** Words that were answered need none; what the agent or the founder wants to know still does. */
export const letGoOfWords = (store: Store, place: Place) => letGo(store, place, WORDS)

interface News {
  caseId: string
  type: Look
  /** What happened, where it can happen more than once. */
  ref?: string
}

export function wakeSupport(store: Store, workspaceId: string, { caseId, type, ref }: News) {
  const wanted = WORDS.some(one => one === type)
  for (const agent of supportAgentsOf(store, workspaceId))
    if (!wanted || listensTo(agent, type)) {
      // One that is off looks once it is on again, unless the customer was answered by then.
      if (!agent.enabled) letGoOfOld(store, agent)
      addEvent(store, agent, { caseId, type, ref })
      // It looks now, not later.
      if (agent.enabled) endWait(store, caseId)
    }
  if (!wanted) return
  const source = connectionOfCase(store, workspaceId, caseId)
  for (const agent of source ? listenersTo(store, workspaceId, source) : [])
    if (listensTo(agent, type)) addEvent(store, agent, { caseId, type, ref })
}

/** After months it would work off a pile that nobody sees. */
const letGoOfOld = (store: Store, { id }: AutomationRow) =>
  store.run(
    'DELETE FROM automation_events WHERE automation_id = ? AND conversation_id IS NULL AND created_at < ?',
    id,
    fromNow(store, -7 * DAY_MS),
  )

function listensTo(agent: AutomationRow, type: string) {
  const config = configOf(agent)
  return config.kind === 'reactive' && config.eventTypes.includes(type)
}

function connectionOfCase(store: Store, workspaceId: string, caseId: string) {
  const { source } = store.get<{ source: string | null }>('SELECT source FROM cases WHERE id = ?', caseId)!
  return supportSourcesOf(store, workspaceId).find(({ address }) => address === source)?.connection.id
}

const listenersTo = (store: Store, workspaceId: string, connectionId: string) =>
  store.all<AutomationRow>(
    `SELECT * FROM automations WHERE workspace_id = ? AND enabled = 1
     AND json_extract(config, '$.connectionId') = ? AND json_extract(config, '$.support') IS NULL ORDER BY rowid`,
    workspaceId,
    connectionId,
  )

function addEvent(store: Store, agent: AutomationRow, { caseId, type, ref }: News) {
  const at = store.now().toISOString()
  const key = [type, caseId, ref].filter(Boolean).join(' ')
  // One look is enough for all that is new by the time it begins.
  const isKnown = store.get(
    `SELECT 1 FROM automation_events WHERE automation_id = ?
     AND (idempotency_key = ? OR conversation_id IS NULL AND json_extract(payload, '$.caseId') = ?)`,
    agent.id,
    key,
    caseId,
  )
  if (isKnown) return
  store.insert('automation_events', {
    id: randomUUID(),
    workspace_id: agent.workspace_id,
    automation_id: agent.id,
    idempotency_key: key,
    type,
    occurred_at: at,
    payload: JSON.stringify({ caseId }),
    created_at: at,
  })
}
