// The built-in support agent looks into a case by itself when something new stands in it.
import { randomUUID } from 'node:crypto'
import { builtInOf } from '@quorvane/operating-contracts'
import { type AutomationRow, configOf } from '../automations/automation.ts'
import type { Store } from '../store/store.ts'

export const supportAgentsOf = (store: Store, workspaceId: string) =>
  store
    .all<AutomationRow>('SELECT * FROM automations WHERE workspace_id = ? ORDER BY rowid', workspaceId)
    .filter(row => builtInOf(configOf(row)) === 'support')

interface News {
  caseId: string
  /** "check_back": the agent itself asked to be reminded. "investigate": the founder asked for it. */
  type: 'report.created' | 'customer.replied' | 'check_back' | 'investigate'
  /** What happened, where it can happen more than once. */
  ref?: string
}

export function wakeSupport(store: Store, workspaceId: string, { caseId, type, ref }: News) {
  const wanted = type === 'report.created' || type === 'customer.replied'
  for (const agent of supportAgentsOf(store, workspaceId)) {
    const config = configOf(agent)
    const listens = config.kind === 'reactive' && config.eventTypes.includes(type)
    if (agent.enabled && (listens || !wanted)) addEvent(store, agent, { caseId, type, ref })
  }
}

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
