import { caseHeading } from '@quorvane/operating-contracts'
import { plainText } from '../integrations/plain-text.ts'
import { notFound } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { latest, shortened } from '../text.ts'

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
  /** Who it was, where neither the customer nor the company; of the company's own words, who else got them. */
  writer: string | null
  /** Of the company's own words: whoever waits for an answer still does. */
  aside: 0 | 1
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

/** What the customer was told or asks: the last word in a case. */
export const lastWordIn = <Message extends { aside?: boolean | number }>(messages: Message[]) =>
  messages.findLast(one => !one.aside)

/** The same in SQL, as a rowid. */
export const lastWordOf = (caseId: string) =>
  `(SELECT max(rowid) FROM case_messages WHERE case_id = ${caseId} AND NOT aside)`

/** Whoever wrote last has had no answer. */
export const awaitsAnswer = (messages: { author: string; aside?: boolean | number }[]) =>
  lastWordIn(messages)?.author === 'customer'
