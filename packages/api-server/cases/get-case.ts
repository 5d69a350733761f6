import { z } from 'zod'
import type { ActionRow } from '../decisions/action-row.ts'
import type { ExecutionRow } from '../decisions/execution.ts'
import type { JsonObject } from '../records.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { signedIn } from '../trpc.ts'
import { bugBuildOf } from './bug-build.ts'
import { type CaseMessageRow, type CaseRow, findOwnCase, lastWordIn, messagesOfCase, waits } from './case.ts'
import { type CaseEventRow, eventsOfCase } from './case-events.ts'
import { threadIdOf, unavailableSince } from './known-sources.ts'
import { identityOf } from './list-cases.ts'
import { WENT_ON } from './needs-founder.ts'
import { initiativeOfCase } from './open-work.ts'
import type { CaseActionLink, CaseRecord, TriageDigest } from './records.ts'
import { savedDraftOf, suggestionsIn, wasSentHere } from './reply-field.ts'

/** By its id alone, as its room is opened. */
export const getCase = signedIn
  .input(z.object({ caseId: idOf('cases') }))
  .query(({ ctx: { store, account }, input }): CaseRecord => {
    const row = findOwnCase(store, account.id, input.caseId)
    const messages = messagesOfCase(store, row.id)
    const draft = savedDraftOf(store, row.id)
    // What was sent elsewhere is no draft any more.
    const events = eventsOfCase(store, row.id).filter(
      one => one.kind !== 'draft' || one.id === draft?.id || wasSentHere(store, one),
    )
    const triage = triageOf(store, row, nextStepOf(row, messages, events))
    return {
      ...identityOf(store, row),
      customerName: row.customer_name,
      missionId: initiativeOfCase(store, row)?.id ?? null,
      triage,
      source: row.source
        ? {
            topic: row.topic,
            lastSyncedAt: row.synced_at,
            unavailableAt: unavailableSince(store, row),
            threadId: threadIdOf(row),
          }
        : null,
      sourceRevision: row.source_revision,
      work: {
        revision: row.revision,
        state: row.state,
        outcome: row.outcome,
        dueReason: row.check_back_at ? 'check_back' : null,
        dueAt: row.check_back_at,
        pendingWakeUpId: row.check_back_at && row.id,
        pendingDraftEventId: draft?.id ?? null,
      },
      messages: messages.map(({ id, author, writer, content, written_at }) => ({
        id,
        author,
        writer,
        content,
        sourceCreatedAt: written_at,
      })),
      events: events
        .filter(({ kind }) => kind !== 'suggestion')
        .map(({ id, kind, body, author, metadata, created_at }) => ({
          id,
          kind,
          body,
          authorType: author,
          metadata: JSON.parse(metadata) as JsonObject,
          createdAt: created_at,
        })),
      ...actionsOfCase(store, row.id),
      suggestions: suggestionsIn(events, triage, lastWordIn(messages, row)).map(
        ({ id, body, created_at }) => ({
          id,
          content: body,
          createdAt: created_at,
        }),
      ),
    }
  })

/** What the agent says should happen now: once the customer was answered, or the case is closed, it mostly has. */
function nextStepOf({ state }: CaseRow, messages: CaseMessageRow[], events: CaseEventRow[]): string | null {
  const found = events.findLast(({ kind }) => kind === 'assessment')
  if (!found || state === 'resolved') return null
  const isLater = (one: CaseMessageRow) => Date.parse(one.written_at) > Date.parse(found.created_at)
  // Under a post, an answer to somebody else changes nothing while any of those waits who had written by then.
  const waitsOn = messages.some(one => waits(one) && !isLater(one))
  const isAnswered = messages.some(
    one => one.author === 'support' && !one.settled && isLater(one) && (!one.writer || !waitsOn),
  )
  return isAnswered ? null : (JSON.parse(found.metadata) as { nextStep: string }).nextStep
}

/** What the agent found, with what has become of it since. */
function triageOf(
  store: Store,
  { workspace_id, triage }: CaseRow,
  nextStep: string | null,
): TriageDigest | null {
  if (!triage) return null
  const digest = JSON.parse(triage) as TriageDigest
  // Whoever answered the customer, or closed the case, did without what the agent asks.
  const isAnswered =
    nextStep === null ||
    store.get(`SELECT 1 FROM runs r WHERE id = ? AND ${WENT_ON}`, digest.automationRunId ?? null)
  const groups = digest.groups?.map(group => {
    const { bugBuild, productWorkItem } = group
    const now = bugBuild && productWorkItem && bugBuildOf(store, { ...productWorkItem, workspace_id })?.told
    return {
      ...group,
      // Why it can be closed stands with that advice.
      ...(nextStep && !group.closureReason && { summary: `${group.summary} Next: ${nextStep}` }),
      ...(isAnswered && { founderQuestions: [] }),
      ...(now && { bugBuild: { ...(now.state === bugBuild.state && bugBuild), ...now } }),
    }
  })
  return { ...digest, ...(groups && { groups }) }
}

const DISPATCH: Record<ExecutionRow['state'], CaseActionLink['dispatchState']> = {
  queued: 'approved',
  running: 'dispatching',
  unconfirmed: 'reconciling',
  succeeded: 'succeeded',
  failed: 'failed',
}

type Row = ActionRow & { execution_id: string | null; state: ExecutionRow['state'] | null }

function actionsOfCase(store: Store, caseId: string): Pick<CaseRecord, 'actions' | 'actionRows'> {
  const rows = store.all<Row>(
    `SELECT a.*, e.id AS execution_id, e.state FROM actions a LEFT JOIN executions e ON e.action_id = a.id
     WHERE a.case_id = ? ORDER BY a.rowid DESC`,
    caseId,
  )
  return {
    actions: rows.map(({ id, execution_id, state, created_at, status, result_summary, failure }) => ({
      actionId: id,
      dispatchState: state ? DISPATCH[state] : 'proposed',
      createdAt: created_at,
      errorMessage: failure ?? (status === 'Failed' || state === 'unconfirmed' ? result_summary : null),
      executionId: execution_id,
    })),
    actionRows: rows.map(({ id, status, payload }) => ({
      id,
      status,
      payload: JSON.parse(payload) as JsonObject,
    })),
  }
}
