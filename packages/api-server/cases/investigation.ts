import type { RunStatus } from '../records.ts'
import type { Store } from '../store/store.ts'
import type { CaseInvestigation } from './records.ts'

const STATUS: Record<RunStatus, CaseInvestigation['status']> = {
  Queued: 'queued',
  Running: 'running',
  AwaitingInput: 'running',
  Completed: 'finished',
  Failed: 'failed',
  Stopped: 'failed',
}

/** How far the support agent is with a case; none when it never looked. */
export function investigationOf(store: Store, caseId: string): CaseInvestigation | null {
  const isWaiting = store.get(
    // An agent that was switched off begins nothing, and the founder may ask for a look all the same.
    `SELECT 1 FROM automation_events e JOIN automations a ON a.id = e.automation_id AND a.enabled = 1
     WHERE e.conversation_id IS NULL AND json_extract(e.payload, '$.caseId') = ?
     AND e.workspace_id = (SELECT workspace_id FROM cases WHERE id = ?)`,
    caseId,
    caseId,
  )
  if (isWaiting) return { status: 'queued' }
  const run = store.get<{ id: string; status: RunStatus }>(
    `SELECT r.id, r.status FROM conversations c JOIN runs r ON r.conversation_id = c.id
     WHERE c.case_id = ? ORDER BY r.rowid DESC LIMIT 1`,
    caseId,
  )
  return run ? { status: STATUS[run.status], href: `/automations/runs/${run.id}` } : null
}
