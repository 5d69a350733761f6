import type { ConversationRow } from '../conversations/conversation.ts'
import type { RunStatus } from '../records.ts'
import type { Store, Touch } from '../store/store.ts'
import type { RunRow } from '../turns/run.ts'
import { endWait } from './case-events.ts'
import type { CaseInvestigation } from './records.ts'

const STATUS: Record<RunStatus, CaseInvestigation['status']> = {
  Queued: 'queued',
  Running: 'running',
  AwaitingInput: 'running',
  Completed: 'finished',
  Failed: 'failed',
  Stopped: 'failed',
}

/** A run of the support agent is about the case that the founder names, or that of the event which started it. */
export function beginInvestigation(
  store: Store,
  id: string,
  { caseId, eventId }: { caseId?: string; eventId?: string },
) {
  store.run(
    `INSERT INTO investigations (id, workspace_id, case_id)
     SELECT c.id, c.workspace_id, s.id FROM conversations c JOIN cases s ON s.workspace_id = c.workspace_id
     WHERE c.id = ? AND s.id = ifnull(?, (SELECT json_extract(payload, '$.caseId') FROM automation_events WHERE id = ?))`,
    id,
    caseId ?? null,
    eventId ?? null,
  )
  // What came while the agent was off left the date to look again as it was: this look is that one, too.
  const news = store.get<{ caseId: string }>(
    `SELECT e.payload ->> 'caseId' AS caseId FROM automation_events e
       JOIN automations a ON a.id = e.automation_id AND ${IS_SUPPORT} WHERE e.id = ?`,
    eventId ?? null,
  )
  if (news) endWait(store, news.caseId)
}

/** The case that a run is about. */
export const caseOf = (store: Store, { id }: Pick<ConversationRow, 'id'>): string | null =>
  store.get<{ case_id: string }>('SELECT case_id FROM investigations WHERE id = ?', id)?.case_id ?? null

/** The case in which the founder finds what this run reported, with the letter and the answer to it. */
export const reportedIn = (store: Store, runId: string): string | undefined =>
  store.get<{ id: string }>(
    `SELECT s.id FROM runs r JOIN investigations i ON i.id = r.conversation_id JOIN cases s ON s.id = i.case_id
     WHERE r.id = ? AND s.triage ->> '$.automationRunId' = r.id`,
    runId,
  )?.id

/** A case shows how far the support agent is with it, but not each of its words. */
export function touchCaseOf(
  store: Store,
  touch: Touch,
  conversation: Pick<ConversationRow, 'id' | 'workspace_id'>,
) {
  const caseId = caseOf(store, conversation)
  if (caseId) touch({ workspaceId: conversation.workspace_id, entity: 'case', id: caseId })
}

/** Founders' own agents may run on cases as well, and have no part in how far these are. */
export const IS_SUPPORT = `json_extract(a.config, '$.support') IS NOT NULL`

/** The support agent's latest run about a case, for a query that calls the case `s`. */
export const LATEST_LOOK = `(SELECT max(r.rowid) FROM runs r JOIN investigations i ON i.id = r.conversation_id
  JOIN conversations c ON c.id = i.id JOIN automations a ON a.id = c.subject_id AND ${IS_SUPPORT}
  WHERE i.case_id = s.id)`

export const isSupport = (store: Store, { subject_id }: Pick<ConversationRow, 'subject_id'>) =>
  !!store.get(`SELECT 1 FROM automations a WHERE a.id = ? AND ${IS_SUPPORT}`, subject_id)

/** The support agent works on a case for the customer's sake alone, so nothing but the founder's words sets it going. */
export const isOfClosedCase = (store: Store, { id }: Pick<ConversationRow, 'id'>) =>
  !!store.get(
    `SELECT 1 FROM investigations i JOIN cases s ON s.id = i.case_id AND s.state = 'resolved'
     JOIN conversations c ON c.id = i.id JOIN automations a ON a.id = c.subject_id AND ${IS_SUPPORT} WHERE i.id = ?`,
    id,
  )

/** How far the support agent is with a case; none when it never looked. */
export function investigationOf(store: Store, caseId: string): CaseInvestigation | null {
  const isWaiting = store.get(
    `SELECT 1 FROM automation_events e JOIN automations a ON a.id = e.automation_id AND ${IS_SUPPORT}
     WHERE a.enabled = 1 AND e.conversation_id IS NULL AND json_extract(e.payload, '$.caseId') = ?
     AND e.workspace_id = (SELECT workspace_id FROM cases WHERE id = ?)`,
    caseId,
    caseId,
  )
  if (isWaiting) return { status: 'queued' }
  const run = store.get<Look>(
    // One that ended with its case came to nothing, and nobody has to answer its question for a closed case.
    `SELECT r.id, r.conversation_id, r.created_at,
       iif(s.state = 'resolved' AND r.status = 'AwaitingInput' AND r.finished_at IS NOT NULL, 'Completed', r.status) AS status
     FROM investigations i JOIN runs r ON r.conversation_id = i.id JOIN cases s ON s.id = i.case_id
     JOIN conversations c ON c.id = i.id JOIN automations a ON a.id = c.subject_id AND ${IS_SUPPORT}
     WHERE i.case_id = ? AND r.exit_reason IS NOT 'stopped by close' ORDER BY r.rowid DESC LIMIT 1`,
    caseId,
  )
  if (!run) return null
  const status = STATUS[run.status]
  return {
    status,
    ...(status === 'running' && { activity: activityOf(store, run) }),
    href: `/automations/runs/${run.id}`,
  }
}

type Look = Pick<RunRow, 'id' | 'status' | 'conversation_id' | 'created_at'>

function activityOf(store: Store, run: Look): string {
  if (run.status === 'AwaitingInput') return 'Waiting for your answer'
  const step = store.get<{ title: string }>(
    `SELECT title FROM conversation_events WHERE conversation_id = ? AND type = 'tool_call' AND created_at >= ?
     ORDER BY rowid DESC LIMIT 1`,
    run.conversation_id,
    run.created_at,
  )
  return step?.title ?? 'Reading the case'
}
