import { randomUUID } from 'node:crypto'
import type { JsonObject } from '../records.ts'
import type { Store, Touch } from '../store/store.ts'
import type { CaseRow } from './case.ts'

export interface CaseEventRow {
  id: string
  case_id: string
  /** "suggestion": an answer that the support agent offers. */
  kind: 'assessment' | 'decision' | 'draft' | 'action_receipt' | 'receipt' | 'suggestion'
  author: 'founder' | 'agent' | 'system'
  body: string
  metadata: string
  created_at: string
}

export function addCaseEvent(
  store: Store,
  touch: Touch,
  { id: caseId, workspace_id }: Pick<CaseRow, 'id' | 'workspace_id'>,
  { metadata = {}, ...event }: Pick<CaseEventRow, 'kind' | 'author' | 'body'> & { metadata?: JsonObject },
): string {
  const id = randomUUID()
  store.insert('case_events', {
    ...event,
    id,
    workspace_id,
    case_id: caseId,
    metadata: JSON.stringify(metadata),
    created_at: store.now().toISOString(),
  })
  touch({ workspaceId: workspace_id, entity: 'case', id: caseId })
  return id
}

export const eventsOfCase = (store: Store, caseId: string) =>
  store.all<CaseEventRow>('SELECT * FROM case_events WHERE case_id = ? ORDER BY rowid', caseId)

/** What the agent's latest look left to wait for, also once that look has come; none when it or the founder decided more. */
export function waitOf(store: Store, caseId: string) {
  const last = eventsOfCase(store, caseId).findLast(
    ({ kind }) => kind === 'assessment' || kind === 'decision',
  )
  const { kind, on, until } = JSON.parse(last?.metadata ?? '{}') as JsonObject
  return last && kind === 'wait'
    ? { on: String(on), until: until ? String(until) : null, note: last.body }
    : null
}

/**
 * A look into something new ends the wait before it. News of a fix are owed all the same: until their day has come only the
 * agent's report ends that wait, since the look may come to nothing.
 */
export const endWait = (store: Store, caseId: string) =>
  store.run(
    'UPDATE cases SET check_back_at = NULL WHERE id = ? AND (check_back_at <= ? OR ?)',
    caseId,
    store.now().toISOString(),
    waitOf(store, caseId)?.on === 'fix' ? 0 : 1,
  )
