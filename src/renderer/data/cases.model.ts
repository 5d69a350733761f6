// Customers' cases as their screens name them.
import type {
  CaseEvent,
  CaseInvestigation,
  CaseRecord,
  ListedCase,
  SourceStatus,
  TriageDigest,
} from '@quorvane/api-server'
import { caseHeading, oneLine, payloadOf, readAction } from '@quorvane/operating-contracts'
import { type ReplySeed, selectCaseReplyDraft } from './case-reply-draft.ts'
import { textOf } from './loose.ts'

export interface CxInboxItem {
  id: string
  title: string
  preview: string
  latestMessage: { author: string; writer?: string | null; content: string; at: string } | null
  priority: string | null
  reportedAt: string | null
  customerRef: string
  sourceStatus: SourceStatus | null
  investigation: CaseInvestigation | null
  topic: string
  unansweredAt: string | null
}

export function cxInboxItem(item: ListedCase): CxInboxItem {
  const [source] = item.sources
  const preview = oneLine(source?.messages[0]?.content)
  const { latestMessage } = item
  return {
    id: item.id,
    title: caseHeading(item.title, preview, source?.topic),
    preview,
    latestMessage: latestMessage && { ...latestMessage, content: oneLine(latestMessage.content) },
    priority: item.severity,
    reportedAt: item.reportedAt || null,
    customerRef: item.customerRef,
    sourceStatus: item.sourceStatus,
    investigation: item.investigation,
    topic: source ? source.topic : 'Manual',
    unansweredAt: item.work.lastUnansweredCustomerAt,
  }
}

const sentenceCase = (text: string) => text.charAt(0).toUpperCase() + text.slice(1).toLowerCase()

export const caseLabel = (value: string) => sentenceCase(value.replaceAll('_', ' '))

export function cxStatusLabel({ label, value }: Pick<SourceStatus, 'label' | 'value'>): string {
  const text = (label || value).replaceAll('_', ' ').trim()
  const isWritten = text !== text.toLowerCase() && text !== text.toUpperCase()
  return isWritten ? text : sentenceCase(text)
}

const OUTCOMES = new Map([
  ['fixed', 'Fixed'],
  ['obsolete', 'No longer needed'],
  ['customer_confirmed', 'Confirmed by the customer'],
  ['not_support', 'Not a support request'],
  ['no_response', 'No response'],
  ['founder_closed', 'Closed'],
  ['source_closed_unknown', 'Closed in the source'],
])
export const cxOutcomeLabel = (outcome: string) => OUTCOMES.get(outcome) ?? cxStatusLabel({ value: outcome })

export function cxWaitingAge(at: string | null | undefined, now = Date.now()): string {
  if (!at) return 'No unanswered message'
  const minutes = Math.max(0, Math.floor((now - Date.parse(at)) / 60_000))
  const age =
    minutes < 60
      ? `${minutes}m`
      : minutes < 1440
        ? `${Math.floor(minutes / 60)}h`
        : `${Math.floor(minutes / 1440)}d`
  return `${age} unanswered`
}

/** None when the founder must choose among several. */
export function preferredClosedStatus(statuses: readonly SourceStatus[]): SourceStatus | undefined {
  const closed = statuses.filter(({ category }) => category === 'closed')
  const named = closed.filter(({ value, label }) =>
    [value, label].some(text => text?.toLowerCase() === 'closed'),
  )
  if (named.length === 1) return named[0]
  return closed.length === 1 ? closed[0] : undefined
}

export interface CaseCheckBack {
  on: 'fix' | 'customer'
  until: string
  note: string
}

/** What a waiting case waits for; none once its time has come or something else was decided. */
export function currentCheckBack(
  { dueReason, dueAt, pendingWakeUpId }: CaseRecord['work'],
  events: readonly CaseEvent[],
): CaseCheckBack | null {
  if (dueReason !== 'check_back' || !dueAt || !pendingWakeUpId) return null
  const decision = events.findLast(({ kind }) => kind === 'decision')
  if (decision?.metadata.kind !== 'wait') return null
  return { on: decision.metadata.on === 'fix' ? 'fix' : 'customer', until: dueAt, note: decision.body }
}

export interface CxCaseAction {
  id: string
  kind: string
  status: string
  dispatchState: string
  text: string
  targetStatus: string
  draftId: string
  at: string
  lastError: string | null
  /** By which the founder says what became of one whose answer got lost. */
  executionId: string | null
}

export interface CxCase {
  id: string
  title: string
  customerRef: string
  customerName?: string | null
  missionId: string | null
  investigation: CaseInvestigation | null
  triage: TriageDigest | null
  source: {
    revision: string | null
    available: boolean
    topic: string
    lastSyncedAt: string | null
    status: SourceStatus | null
    /** The thread of the inbox in which it is answered. */
    threadId: string | null
  } | null
  work: Pick<CaseRecord['work'], 'revision' | 'state' | 'outcome'> | null
  checkBack: CaseCheckBack | null
  assessment: { nextStep: string }
  messages: { id: string; author: string; writer?: string | null; content: string; at: string }[]
  events: { id: string; kind: string; body: string; at: string }[]
  actions: CxCaseAction[]
  draft: ReplySeed | null
}

export function cxCase(record: CaseRecord): CxCase {
  const { id, title, customerRef, missionId, investigation, triage, source, work, events } = record
  const assessment = events.findLast(({ kind }) => kind === 'assessment')
  return {
    id,
    title,
    customerRef,
    customerName: record.customerName,
    missionId,
    investigation,
    triage,
    source: source && {
      revision: record.sourceRevision,
      available: !source.unavailableAt,
      topic: source.topic,
      lastSyncedAt: source.lastSyncedAt,
      status: record.sourceStatus,
      threadId: source.threadId ?? null,
    },
    work: work && { revision: work.revision, state: work.state, outcome: work.outcome },
    checkBack: currentCheckBack(work, events),
    assessment: { nextStep: textOf(assessment?.metadata.nextStep) ?? '' },
    messages: record.messages
      .map(({ sourceCreatedAt: at, ...message }) => ({ ...message, at }))
      .sort((a, b) => Date.parse(a.at) - Date.parse(b.at)),
    events: events.map(({ id, kind, body, createdAt: at }) => ({ id, kind, body, at })),
    actions: record.actions.map(link => caseActionOf(link, record.actionRows)),
    draft: selectCaseReplyDraft(events, record.actionRows, record.suggestions, work.pendingDraftEventId),
  }
}

function caseActionOf(link: CaseRecord['actions'][number], rows: CaseRecord['actionRows']): CxCaseAction {
  const row = rows.find(({ id }) => id === link.actionId)
  const asked = row && payloadOf(readAction('act_on_case', row.payload), 'act_on_case')?.toolInput
  const command = asked?.command
  return {
    id: link.actionId,
    kind: command?.kind ?? '',
    status: row?.status ?? 'Unknown',
    dispatchState: link.dispatchState,
    text: command?.kind === 'send_reply' ? command.content : '',
    targetStatus: command?.kind === 'set_status' ? command.status : '',
    draftId: asked?.draftEventId ?? '',
    at: link.createdAt,
    lastError: link.errorMessage,
    executionId: link.executionId,
  }
}
