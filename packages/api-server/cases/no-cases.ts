// Most founders hear of the label for letters that are no case once the cases are there. One that comes later closes them,
// unless somebody has begun to answer, or the support agent is at it or left something to do: a filter for orders also finds
// “Where is my order?”.
import { DAY_MS } from '@quorvane/operating-contracts'
import { findLabelled } from '../integrations/gmail/labelled.ts'
import type { Mailbox } from '../integrations/gmail/open-mailbox.ts'
import type { Store, Touch } from '../store/store.ts'
import type { CaseRow } from './case.ts'
import { changeCase } from './change-case.ts'
import type { MailboxPlace } from './mailbox-record.ts'

/** One that was closed, and that another letter opened again, holds settled ones, too: it stays open. */
const UNTOUCHED = `workspace_id = ? AND source = ? AND state = 'open'
  AND NOT EXISTS (SELECT 1 FROM case_messages WHERE case_id = c.id AND (author <> 'customer' OR settled))
  AND ifnull(triage ->> '$.groups[0].disposition', 'ready_to_close') = 'ready_to_close'
  AND NOT EXISTS (SELECT 1 FROM investigations i JOIN runs r ON r.conversation_id = i.id
    WHERE i.case_id = c.id AND r.status IN ('Queued', 'Running', 'AwaitingInput')
    AND r.id IS NOT c.triage ->> '$.automationRunId')
  AND NOT EXISTS (SELECT 1 FROM case_events WHERE case_id = c.id AND kind IN ('draft', 'suggestion'))`

/** The letters with the label, as far back as it could still close a case. */
export async function findNoCases(
  mailbox: Mailbox,
  store: Store,
  { workspaceId, source }: MailboxPlace,
): Promise<string[]> {
  const { oldest } = store.get<{ oldest: string | null }>(
    `SELECT min(reported_at) AS oldest FROM cases c WHERE ${UNTOUCHED}`,
    workspaceId,
    source,
  )!
  if (!oldest) return []
  // Gmail's days begin by another clock. Where it can't tell, new letters come in all the same.
  return findLabelled(mailbox, new Date(Date.parse(oldest) - DAY_MS)).catch(() => [])
}

/** Closes the cases that hold no other letters than these, and tells whether there were any. */
export function closeNoCases(
  store: Store,
  touch: Touch,
  { workspaceId, source }: MailboxPlace,
  letters: string[],
): boolean {
  const found = store.all<CaseRow>(
    `SELECT * FROM cases c WHERE ${UNTOUCHED} AND NOT EXISTS (
       SELECT 1 FROM case_messages WHERE case_id = c.id AND outside_id NOT IN (SELECT value FROM json_each(?)))`,
    workspaceId,
    source,
    JSON.stringify(letters),
  )
  for (const row of found) changeCase(store, touch, row, { state: 'resolved', outcome: 'not_support' })
  return found.length > 0
}
