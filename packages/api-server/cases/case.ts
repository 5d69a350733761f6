import { randomUUID } from 'node:crypto'
import { builtInOf } from '@quorvane/operating-contracts'
import { type AutomationRow, configOf } from '../automations/automation.ts'
import { notFound } from '../refusal.ts'
import type { Store, Touch } from '../store/store.ts'

export interface CaseRow {
  id: string
  workspace_id: string
  title: string
  customer_ref: string
  topic: string
  severity: string | null
  /** `SourceStatus` as JSON. */
  source_status: string | null
  state: 'open' | 'resolved'
  outcome: string | null
  revision: number
  reported_at: string
  updated_at: string
}

export interface CaseMessageRow {
  id: string
  workspace_id: string
  case_id: string
  author: string
  content: string
  written_at: string
}

export function findCase(store: Store, workspaceId: string, id: string): CaseRow {
  const row = store.get<CaseRow>('SELECT * FROM cases WHERE id = ? AND workspace_id = ?', id, workspaceId)
  if (!row) throw notFound('case')
  return row
}

/** Oldest first. */
export const messagesOfCase = (store: Store, caseId: string) =>
  store.all<CaseMessageRow>(
    'SELECT * FROM case_messages WHERE case_id = ? ORDER BY written_at, rowid',
    caseId,
  )

interface Reported {
  title: string
  customerRef: string
  topic: string
  severity?: string
  messages: { author: 'customer' | 'support'; content: string; at: string }[]
}

/** A customer has written: the case is kept, and the support agent looks into it. */
export function receiveCase(store: Store, touch: Touch, workspaceId: string, reported: Reported): string {
  const id = randomUUID()
  const at = store.now().toISOString()
  store.insert('cases', {
    id,
    workspace_id: workspaceId,
    title: reported.title,
    customer_ref: reported.customerRef,
    topic: reported.topic,
    severity: reported.severity,
    source_status: JSON.stringify({ value: 'open', category: 'open' }),
    state: 'open',
    revision: 1,
    reported_at: reported.messages[0]?.at ?? at,
    updated_at: at,
  })
  for (const { author, content, at: written_at } of reported.messages)
    store.insert('case_messages', {
      id: randomUUID(),
      workspace_id: workspaceId,
      case_id: id,
      author,
      content,
      written_at,
    })
  touch({ workspaceId, entity: 'case', id })
  wakeSupport(store, workspaceId, { caseId: id, type: 'report.created' })
  return id
}

function wakeSupport(store: Store, workspaceId: string, event: { caseId: string; type: string }) {
  const at = store.now().toISOString()
  const agents = store
    .all<AutomationRow>('SELECT * FROM automations WHERE workspace_id = ? AND enabled = 1', workspaceId)
    .filter(row => {
      const config = configOf(row)
      return (
        builtInOf(config) === 'support' &&
        config.kind === 'reactive' &&
        config.eventTypes.includes(event.type)
      )
    })
  for (const agent of agents)
    store.insert('automation_events', {
      id: randomUUID(),
      workspace_id: workspaceId,
      automation_id: agent.id,
      idempotency_key: `${event.type} ${event.caseId}`,
      type: event.type,
      occurred_at: at,
      payload: JSON.stringify({ caseId: event.caseId }),
      created_at: at,
    })
}
