// What lies ready to be sent to a customer: the founder's own draft, or an answer that the support agent offers.
import { caseAction } from '@quorvane/operating-contracts'
import type { JsonObject } from '../records.ts'
import type { Store } from '../store/store.ts'
import { type CaseMessageRow, type CaseRow, lastWordIn, messagesOfCase } from './case.ts'
import { type CaseEventRow, eventsOfCase } from './case-events.ts'
import type { TriageDigest } from './records.ts'

/** An answer belongs to what it answers: only the latest look offers any, until somebody says more. */
export function suggestionsIn(
  events: CaseEventRow[],
  triage: TriageDigest | null,
  last: CaseMessageRow | undefined,
): CaseEventRow[] {
  if (triage?.groups?.[0]?.verification?.status !== 'verified') return []
  return events
    .filter(({ kind, metadata }) => {
      const { runId, answers } = JSON.parse(metadata) as JsonObject
      return kind === 'suggestion' && runId === triage.automationRunId && answers === (last?.id ?? null)
    })
    .reverse()
}

export const replyDraftsIn = (events: CaseEventRow[]) =>
  events.filter(
    ({ kind, metadata }) => kind === 'draft' && (JSON.parse(metadata) as JsonObject).kind === 'send_reply',
  )

/** For the support agent. */
export const FOUNDERS_DRAFT =
  'It is the founder’s own draft and stays there: say in your last message what it lacks.'

/** The founder's saved draft, until it is sent: no answer of the agent takes its place. */
export function savedReplyOf(store: Store, caseId: string): string | null {
  const draft = replyDraftsIn(eventsOfCase(store, caseId)).at(-1)
  const isSent =
    draft &&
    store.get(
      `SELECT 1 FROM actions WHERE case_id = ? AND type = ? AND status = 'Executed'
       AND payload ->> '$.toolInput.draftEventId' = ?`,
      caseId,
      caseAction.type,
      draft.id,
    )
  return draft && !isSent ? draft.body : null
}

/** The answer that the support agent's latest look left, and nobody has sent. */
export function offeredReplyOf(store: Store, { id, triage }: CaseRow): string | null {
  const told = triage ? (JSON.parse(triage) as TriageDigest) : null
  return suggestionsIn(eventsOfCase(store, id), told, lastWordIn(messagesOfCase(store, id)))[0]?.body ?? null
}
