// What the records know of letters that came to a mailbox: the case that a letter, or a thread, belongs to.
import { isToFormerLead, isToPursuedLead } from '../sales/correspondence.ts'
import type { Store } from '../store/store.ts'
import type { CaseRow } from './case.ts'

export interface MailboxPlace {
  workspaceId: string
  source: string
}

export interface KnownTalk {
  id: string
  customer: string
  subject: string
  /** The letter with which the customer began it; it may be deleted by now. */
  first: string | null
  /** The company began it with this letter, as with an offer to a lead. */
  offer: string | null
  isClosed: boolean
  /** An answer under another subject begins a new thread. */
  threads: string[]
}

/** Each looked up by the ids that were kept with it. */
export function mailboxRecord(store: Store, { workspaceId, source }: MailboxPlace) {
  const find = (where: string, ...values: string[]) =>
    store.all<CaseRow>(
      `SELECT * FROM cases c WHERE workspace_id = ? AND source = ? AND ${where} ORDER BY rowid`,
      workspaceId,
      source,
      ...values,
    )
  const known = ({
    id: caseId,
    external_id: id,
    customer_ref: customer,
    title: subject,
    state,
  }: CaseRow): KnownTalk => {
    const letters = store.all<{ outside_id: string; thread: string | null; author: string }>(
      'SELECT outside_id, thread, author FROM case_messages WHERE case_id = ? ORDER BY rowid',
      caseId,
    )
    const [first] = letters
    const threads = new Set(letters.flatMap(({ thread }) => thread ?? []))
    return {
      id: id!,
      customer,
      subject,
      first: first?.outside_id ?? null,
      offer: first?.author === 'support' ? first.outside_id : null,
      isClosed: state === 'resolved',
      threads: [...threads.add(threadIn(id!))],
    }
  }
  return {
    isToFormerLead: (letter: string, by: string) => isToFormerLead(store, workspaceId, letter, by),
    isToPursuedLead: (letter: string, by?: string) => isToPursuedLead(store, workspaceId, letter, by),
    talk: (id: string) => find('external_id = ?', id).map(known)[0],
    talkWith: (letter: string) =>
      find('id IN (SELECT case_id FROM case_messages WHERE outside_id = ?)', letter).map(known)[0],
    talksIn: (thread: string) =>
      find(
        '(external_id = ? OR id IN (SELECT case_id FROM case_messages WHERE thread = ?))',
        thread,
        thread,
      ).map(known),
  }
}
export type MailboxRecord = ReturnType<typeof mailboxRecord>

/** The first talk of a thread has its id, further ones also name the letter that they began with. */
export const threadIn = (talk: string) => talk.split(' ')[0]!
