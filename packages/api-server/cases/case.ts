import { caseHeading } from '@quorvane/operating-contracts'
import { plainText } from '../integrations/plain-text.ts'
import type { SourceMessage } from '../integrations/tool-server/support-tools.ts'
import { notFound } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { latest, shortened } from '../text.ts'

export interface CaseRow {
  id: string
  workspace_id: string
  title: string
  customer_ref: string
  /** What their letters call them: it proves nothing. */
  customer_name: string | null
  topic: string
  severity: string | null
  /** `SourceStatus` as JSON. */
  source_status: string | null
  state: 'open' | 'resolved'
  outcome: string | null
  /** Rises with whatever a reply or a change of status could be wrong for. */
  revision: number
  reported_at: string
  updated_at: string
  /** Address of the system it came from; none for a case that was made here. */
  source: string | null
  /** What that system calls the conversation. */
  external_id: string | null
  source_revision: string | null
  synced_at: string | null
  /** `TriageDigest` as JSON. */
  triage: string | null
  /** When the support agent looks again. */
  check_back_at: string | null
  /** When the founder was done, in the inbox, with all that the customer had said. */
  done_at: string | null
}

export interface CaseMessageRow {
  id: string
  workspace_id: string
  case_id: string
  author: string
  /** Who it was, where “customer” doesn't tell; of the company's own words, who else got them. */
  writer: string | null
  /** It needs no answer, or has one; of the company's own words, that they answered nobody who wrote. */
  settled: 0 | 1
  content: string
  written_at: string
}

export function findCase(store: Store, workspaceId: string, id: string): CaseRow {
  const row = store.get<CaseRow>('SELECT * FROM cases WHERE id = ? AND workspace_id = ?', id, workspaceId)
  if (!row) throw notFound('case')
  return row
}

/** By its id alone, as its room is opened. */
export function findOwnCase(store: Store, accountId: string, id: string): CaseRow {
  const row = store.get<CaseRow>(
    'SELECT c.* FROM cases c JOIN workspaces w ON w.id = c.workspace_id WHERE c.id = ? AND w.owner_id = ?',
    id,
    accountId,
  )
  if (!row) throw notFound('case')
  return row
}

/** Its heading, as its screen shows it: not every case has a subject. */
export function nameOfCase(store: Store, id: string): string {
  const { title, topic, first } = store.get<Pick<CaseRow, 'title' | 'topic'> & { first: string | null }>(
    `SELECT title, topic,
       (SELECT content FROM case_messages WHERE case_id = c.id ORDER BY written_at, rowid LIMIT 1) AS first
     FROM cases c WHERE id = ?`,
    id,
  )!
  return plainText(caseHeading(title, first, topic), 500)
}

/** The conversation as agents read it: customers may write more than fits into a turn. */
export function conversationOfCase(store: Store, caseId: string) {
  const all = messagesOfCase(store, caseId).map(({ author, writer, written_at: at, content }) => ({
    author,
    ...(writer && { writer }),
    at,
    content,
  }))
  const messages = latest(all, one => ({ ...one, content: shortened(one.content, 10_000) }))
  return { messages, ...(messages.length < all.length && { earlierLeftOut: all.length - messages.length }) }
}

/** As they became known: what comes late is new all the same. */
export const messagesOfCase = (store: Store, caseId: string) =>
  store.all<CaseMessageRow>('SELECT * FROM case_messages WHERE case_id = ? ORDER BY rowid', caseId)

/** A question that nothing has settled yet. */
export const waits = ({ author, settled }: Pick<SourceMessage, 'author'> & { settled?: boolean | 0 | 1 }) =>
  author === 'customer' && !settled

/** The same in SQL: somebody in a case waits for an answer. */
export const waitsIn = (caseId: string) =>
  `EXISTS (SELECT 1 FROM case_messages WHERE case_id = ${caseId} AND author = 'customer' AND NOT settled)`

export const awaitsAnswer = (store: Store, caseId: string) =>
  !!store.get(`SELECT 1 WHERE ${waitsIn('?')}`, caseId)

/**
 * What an answer goes on from: the latest question that waits, under a post the customer's before others', or else what the
 * company said last.
 */
export const lastWordIn = (messages: CaseMessageRow[], { customer_ref }: Pick<CaseRow, 'customer_ref'>) =>
  messages.findLast(one => waits(one) && one.writer === customer_ref) ??
  messages.findLast(waits) ??
  messages.findLast(one => !one.settled)

/** The same in SQL, as a rowid. */
export const lastWordOf = (caseId: string) =>
  `(SELECT rowid FROM case_messages WHERE case_id = ${caseId} AND NOT settled
     ORDER BY author = 'customer' DESC, writer IS (SELECT customer_ref FROM cases WHERE id = case_id) DESC, rowid DESC LIMIT 1)`

/**
 * Whom an answer under a post is for: the customer or, where the case names all who commented, whoever wrote the message that
 * it goes on from, or was answered by it. Others go on commenting, or delete theirs, while it is written.
 */
export function askerOf(
  messages: CaseMessageRow[],
  { customer_ref }: Pick<CaseRow, 'customer_ref'>,
  answers: string | undefined,
): string {
  if (messages.some(({ writer }) => writer === customer_ref)) return customer_ref
  const named = messages.find(({ id }) => id === answers)?.writer?.replace('Support to ', '')
  const isNamed = ({ author, writer }: CaseMessageRow) =>
    author === 'customer' && `, ${named}, `.includes(`, ${writer}, `)
  return messages.findLast(isNamed)?.writer ?? customer_ref
}
