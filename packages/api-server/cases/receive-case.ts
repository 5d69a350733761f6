// How cases come in: by hand, or with each reading of the support source.
import { randomUUID } from 'node:crypto'
import { CAME_WITH_FILE } from '@quorvane/operating-contracts'
import { plainText } from '../integrations/plain-text.ts'
import type { SourceConversation } from '../integrations/tool-server/support-tools.ts'
import { actionHash } from '../store/canonical-json.ts'
import type { Store, Touch } from '../store/store.ts'
import { awaitsAnswer, type CaseRow, waits } from './case.ts'
import { changeCase } from './change-case.ts'
import { keepMessages, type Said } from './keep-messages.ts'
import type { TriageDigest } from './records.ts'
import { letGoOfWords, wakeSupport } from './wake-support.ts'

export interface Reported {
  title: string
  customerRef: string
  customerName?: string | undefined
  topic: string
  severity?: string | undefined
  messages: Said[]
}

/** Where a case came from; none for one that was made here. */
type Origin = Pick<
  CaseRow,
  'source' | 'external_id' | 'source_revision' | 'source_status' | 'state' | 'outcome'
>

/** A customer has written: the case is kept, and the support agent looks into it. */
export function receiveCase(
  store: Store,
  touch: Touch,
  workspaceId: string,
  reported: Reported,
  { origin, wakes = true }: { origin?: Origin; wakes?: boolean } = {},
): string {
  const id = randomUUID()
  const at = store.now().toISOString()
  store.insert('cases', {
    id,
    workspace_id: workspaceId,
    title: reported.title,
    customer_ref: reported.customerRef,
    customer_name: reported.customerName,
    topic: reported.topic,
    severity: reported.severity,
    source_status: JSON.stringify({ value: 'open', category: 'open' }),
    state: 'open',
    revision: 1,
    reported_at: reported.messages[0]?.at ?? at,
    updated_at: at,
    ...(origin && { ...origin, synced_at: at }),
  })
  keepMessages(store, { id, workspace_id: workspaceId }, reported.messages)
  touch({ workspaceId, entity: 'case', id })
  if (wakes) wakeSupport(store, workspaceId, { caseId: id, type: 'report.created' })
  return id
}

/** Brings a case in line with its conversation in the support source; answers whether anything was new. */
export function keepConversation(
  store: Store,
  touch: Touch,
  place: { workspaceId: string; source: string },
  conversation: SourceConversation,
  { wakes }: { wakes: boolean },
): boolean {
  const { workspaceId, source } = place
  const reported = reportOf(conversation)
  const known = store.get<CaseRow>(
    'SELECT * FROM cases WHERE workspace_id = ? AND source = ? AND external_id = ?',
    workspaceId,
    source,
    conversation.id,
  )
  const source_revision = revisionOf(conversation)
  const synced_at = store.now().toISOString()
  if (known?.source_revision === source_revision) {
    store.run('UPDATE cases SET synced_at = ? WHERE id = ?', synced_at, known.id)
    return false
  }
  const wasUnanswered = !!known && awaitsAnswer(store, known.id)
  const news = known ? keepMessages(store, known, reported.messages) : reported.messages
  if (wasUnanswered && !awaitsAnswer(store, known.id)) letGoOfWords(store, known)
  // What the company itself said since asks for nothing, also where it went to somebody else.
  const latest = news.findLast(waits)
  const isNew = latest !== undefined
  const origin: Origin = {
    source,
    external_id: conversation.id,
    source_revision,
    source_status: statusText(conversation.status),
    ...stateOf(conversation, known, { isNew, isUnanswered: !!known && awaitsAnswer(store, known.id) }),
  }
  if (known)
    changeCase(store, touch, known, {
      ...origin,
      title: reported.title,
      customer_ref: reported.customerRef,
      customer_name: reported.customerName ?? null,
      topic: reported.topic,
      severity: reported.severity ?? null,
      synced_at,
      ...(isNew && { done_at: null }),
      // The company's own answer leaves what the support agent advised as right as it was.
      ...(news.length && !isNew && { triage: triageAt(known, source_revision) }),
    })
  const caseId = known?.id ?? receiveCase(store, touch, workspaceId, reported, { origin, wakes: false })
  if (wakes && isNew && origin.state === 'open' && awaitsAnswer(store, caseId))
    wakeSupport(
      store,
      workspaceId,
      known ? { caseId, type: 'customer.replied', ref: latest.id } : { caseId, type: 'report.created' },
    )
  return true
}

/** Its findings as those of another revision, where they were of the present one. */
function triageAt({ triage, source_revision }: CaseRow, sourceRevision: string): string | null {
  const digest = triage && (JSON.parse(triage) as TriageDigest)
  if (!digest) return null
  const reports = digest.reports?.map(one =>
    one.sourceRevision === source_revision ? { ...one, sourceRevision } : one,
  )
  return JSON.stringify({ ...digest, ...(reports && { reports }) })
}

/**
 * Of what was said; what its writer is called, where a letter lies in the mailbox, whom it answered, or what came with it,
 * is no part of it.
 */
export const revisionOf = ({ messages, customerName, ...conversation }: SourceConversation) =>
  actionHash({
    ...conversation,
    messages: messages.map(({ thread: _, to: __, hasFile: ___, ...said }) => said),
  })

const statusText = (status: SourceConversation['status']) => (status ? JSON.stringify(status) : null)

/** Some systems repeat a message, as one that was edited or an answer beneath another. */
export const eachOnce = <Message extends { id: string }>(messages: Message[]): Message[] => [
  ...new Map(messages.map(message => [message.id, message])).values(),
]

const reportOf = ({
  subject,
  customer,
  customerName,
  topic,
  severity,
  messages,
}: SourceConversation): Reported => ({
  title: plainText(subject, 500),
  customerRef: plainText(customer, 200),
  customerName: customerName && plainText(customerName, 200),
  topic: plainText(topic, 100),
  severity,
  messages: eachOnce(messages)
    .sort((a, b) => (a.at < b.at ? -1 : a.at > b.at ? 1 : 0))
    .map(({ hasFile, ...said }) =>
      hasFile ? { ...said, content: `${said.content}\n\n${CAME_WITH_FILE}` } : said,
    ),
})

/**
 * The source decides with each new status. One that stays as it was says nothing of a customer who has written since:
 * that opens a closed case, and it stays open until somebody answers or closes it.
 */
function stateOf(
  { status }: SourceConversation,
  known: CaseRow | undefined,
  { isNew, isUnanswered }: { isNew: boolean; isUnanswered: boolean },
): Pick<CaseRow, 'state' | 'outcome'> {
  const saysClosed = status?.category === 'closed'
  const isSame = known && (!status || known.source_status === statusText(status))
  const goesOn = known?.state === 'open' || (isNew && isUnanswered)
  const isClosed = isSame ? !goesOn || (saysClosed && !isUnanswered) : saysClosed
  if (!isClosed) return { state: 'open', outcome: null }
  const outcome = known?.state === 'resolved' ? known.outcome : null
  return { state: 'resolved', outcome: outcome ?? 'source_closed_unknown' }
}
