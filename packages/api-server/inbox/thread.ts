// A thread is kept as its network last told it, so that the inbox also opens where no network can be reached. Its
// draft, and what the founder made of it, are known here alone.
import type { DirectMessage, NetworkComment } from '../integrations/zernio/inbox.ts'
import { settle } from '../notifications/notify.ts'
import { notFound } from '../refusal.ts'
import { publishingOf } from '../social/publishing.ts'
import type { Store, Touch } from '../store/store.ts'
import type { InboxDraft, InboxKind } from './records.ts'

export interface ThreadRow {
  id: string
  workspace_id: string
  kind: InboxKind
  account_id: string
  /** The network's own id of the conversation, post or mention. */
  external_id: string
  listed: string
  /** Messages or comments; nothing more is to be read of a mention. */
  words: string
  done_at: string | null
  draft: string | null
  draft_revision: number
  suggestion: string | null
  lead_id: string | null
  case_id: string | null
  created_at: string
}

/** As a list of the network tells it. */
export interface Listed {
  platform: string
  accountLabel: string
  /** Nobody for the comments under a post. */
  who: string
  /** The last message, the post, or the mention. */
  text: string
  at: string
  isUnread?: boolean
  /** A message that comes late changes nothing else in the list. */
  unreadCount?: number
  commentCount?: number
  /** What the list told when the thread was last read. */
  readAs?: string
  url?: string | null
  /** Of a conversation: by which the network knows the other person. */
  participantId?: string | undefined
  /** By which a message from here reached them. */
  handle?: string | undefined
  /** It was begun from here, and no list has told of it yet. */
  isUnlisted?: true
}

export type Words =
  | { kind: 'conversation'; messages: DirectMessage[] }
  | { kind: 'comments'; comments: NetworkComment[] }
  | { kind: 'mention' }

export interface KeptDraft extends InboxDraft {
  by: 'founder' | 'agent'
  /** Of an agent's: the last word in the place that it answers. Once more is said there, it answers nothing. */
  answers?: string | null
}

interface Suggestion {
  suggested: string | null
  why: string | null
  /** The comment that it is about. */
  target?: string | null
}

export const listedOf = (row: ThreadRow) => JSON.parse(row.listed) as Listed
export const draftOf = (row: ThreadRow) => (row.draft ? (JSON.parse(row.draft) as KeptDraft) : null)

/**
 * For agents: read_sales tells by it what was agreed with them elsewhere, such as a price on the phone. Under a post,
 * everybody would read that.
 */
export const leadOf = ({ kind, lead_id }: ThreadRow) =>
  kind === 'conversation' && lead_id && { leadRecordId: lead_id }

/** Nothing more where it was made already, or once the draft is gone that it only explained. */
export function suggestionOf({ suggestion, draft, lead_id, case_id }: ThreadRow): Suggestion {
  const {
    suggested = null,
    why = null,
    target = null,
  } = JSON.parse(suggestion ?? '{}') as Partial<Suggestion>
  const isMade = (suggested === 'lead' && lead_id) || (suggested === 'case' && case_id)
  return isMade || !(suggested || draft) ? { suggested: null, why: null } : { suggested, why, target }
}

export function wordsOf({ kind, words }: Pick<ThreadRow, 'kind' | 'words'>): Words {
  const given = JSON.parse(words)
  if (kind === 'conversation') return { kind, messages: given }
  return kind === 'comments' ? { kind, comments: given } : { kind }
}

export const everyComment = (comments: readonly NetworkComment[]): NetworkComment[] =>
  comments.flatMap(comment => [comment, ...everyComment(comment.replies)])

export const writeWords = (store: Store, id: string, words: Exclude<Words, { kind: 'mention' }>) =>
  store.run(
    'UPDATE inbox_threads SET words = ? WHERE id = ?',
    JSON.stringify(words.kind === 'conversation' ? words.messages : words.comments),
    id,
  )

/** Changes whenever something was said: lists don't tell more than that. */
export const tellingOf = ({ at, text, commentCount, unreadCount }: Listed) =>
  [at, text, commentCount || unreadCount || ''].join(' ')

/** Whether a list told of something since the thread was read. */
export function isBehind(listed: Listed, words: Words): boolean {
  if (listed.readAs === tellingOf(listed)) return false
  const last = words.kind === 'conversation' && words.messages.at(-1)
  return !last || Date.parse(last.createdAt) < Date.parse(listed.at)
}

export interface Heard {
  createdAt: string | null
  heardAt?: string | undefined
}
const heardAt = ({ heardAt, createdAt }: Heard) => heardAt ?? createdAt
export const momentOf = (one: Heard) => Date.parse(heardAt(one) ?? '') || 0

const asHeard = <Word extends Heard>(words: readonly Word[]): Word[] =>
  words.toSorted((one, other) => momentOf(one) - momentOf(other))

/** By when it was heard; of those heard at once, the one that was said last. */
export const lastHeard = <Word extends Heard>(words: readonly Word[]): Word | undefined =>
  asHeard(words).at(-1)

const AT_ONCE_MS = 15_000
/** After it, a talk begins anew. */
const PAUSE_MS = 10 * 60_000
/** Nobody types a letter faster. */
const LETTER_MS = 250

/**
 * A network’s own “We will answer soon” comes sooner than anybody types it, to whoever begins to talk, or in the same words
 * again: anything else that comes as fast while a talk goes on, somebody typed. What was sent from here is told apart by
 * when it was heard.
 */
export function isNotice(
  { id, direction, text, createdAt, heardAt }: DirectMessage,
  among: readonly DirectMessage[],
): boolean {
  if (direction !== 'out' || heardAt) return false
  const since = (one: DirectMessage, moment: string) => Date.parse(moment) - Date.parse(one.createdAt)
  const goesOn = (moment: string) =>
    among.some(one => since(one, moment) >= AT_ONCE_MS && since(one, moment) < PAUSE_MS)
  const isRepeated = among.some(one => one.direction === 'out' && one.id !== id && one.text === text)
  const atOnce = Math.min(AT_ONCE_MS, text.length * LETTER_MS)
  return among.some(
    one =>
      one.direction === 'in' &&
      since(one, createdAt) >= 0 &&
      since(one, createdAt) < atOnce &&
      (isRepeated || !goesOn(one.createdAt)),
  )
}

/** The last word of a person: notices answer nobody. */
export const lastSpoken = (messages: readonly DirectMessage[]) =>
  asHeard(messages).findLast(one => !isNotice(one, messages))

/** The last word that an answer goes on from: in a talk anybody's, under a comment or a post the company's own. */
export function lastThere(words: Words, target: string | null): string | null {
  if (words.kind === 'mention') return null
  if (words.kind === 'conversation') return lastHeard(words.messages)?.id ?? null
  const under = target
    ? everyComment(everyComment(words.comments).find(({ id }) => id === target)?.replies ?? [])
    : words.comments
  return under.findLast(({ own }) => own)?.id ?? null
}

export function findThread(store: Store, workspaceId: string, id: string): ThreadRow {
  const row = store.get<ThreadRow>(
    'SELECT * FROM inbox_threads WHERE workspace_id = ? AND id = ?',
    workspaceId,
    id,
  )
  if (!row) throw notFound('thread')
  return row
}

/** Those of accounts that the founder switched off are heard of no more, and would wait for ever. */
export function threadsOf(store: Store, workspaceId: string): ThreadRow[] {
  const publishing = publishingOf(store, workspaceId)
  return store
    .all<ThreadRow>('SELECT * FROM inbox_threads WHERE workspace_id = ?', workspaceId)
    .filter(row => !publishing || publishing.selectedIds.includes(row.account_id))
}

export interface LastWord {
  at: string
  who: string
  text: string
  isOurs: boolean
}

/** What was said last, and by whom. */
export function lastWord(listed: Listed, words: Words): LastWord {
  const { at, who, text } = listed
  if (words.kind === 'conversation') {
    const last = lastSpoken(words.messages)
    return last && !isBehind(listed, words)
      ? { at: heardAt(last)!, who, text: last.text, isOurs: last.direction === 'out' }
      : { at, who, text, isOurs: false }
  }
  if (words.kind === 'mention') return { at, who, text, isOurs: false }
  // A comment that was hidden asks nothing any more.
  const newest = lastHeard(everyComment(words.comments).filter(one => heardAt(one) && !one.hidden))
  return newest
    ? {
        at: heardAt(newest)!,
        who: nameOf(newest),
        text: newest.answeredPrivately ?? newest.text,
        isOurs: newest.own || newest.answeredPrivately !== undefined,
      }
    : { at, who, text, isOurs: true }
}

export const nameOf = ({ authorName, authorHandle }: Pick<NetworkComment, 'authorName' | 'authorHandle'>) =>
  authorName || authorHandle

/** Whoever writes again opens a thread that was done. */
export const isDone = ({ done_at }: ThreadRow, { at, isOurs }: LastWord) =>
  done_at !== null && (isOurs || Date.parse(at) <= Date.parse(done_at))

/**
 * Nobody can answer a mention, so none waits for it. Reading a message doesn't answer it; only while nobody knows who
 * wrote last, that it is unread tells that it waits.
 */
export const isWaiting = (row: ThreadRow, listed: Listed, words: Words, last: LastWord) =>
  !isDone(row, last) &&
  !last.isOurs &&
  (row.kind === 'comments' ||
    (row.kind === 'conversation' && (listed.isUnread === true || !isBehind(listed, words))))

export function changeThread(
  store: Store,
  touch: Touch,
  { id, workspace_id }: ThreadRow,
  change: Partial<
    Pick<ThreadRow, 'done_at' | 'draft' | 'draft_revision' | 'suggestion' | 'lead_id' | 'case_id'>
  >,
) {
  const columns = Object.keys(change) as (keyof typeof change)[]
  store.run(
    `UPDATE inbox_threads SET ${columns.map(column => `${column} = ?`).join(', ')} WHERE id = ?`,
    ...columns.map(column => change[column] ?? null),
    id,
  )
  // An agent's draft that was taken up, or is no longer wanted, is no news.
  if (change.done_at || change.draft !== undefined) settle(store, touch, workspace_id, id)
  touch({ workspaceId: workspace_id, entity: 'inbox', id })
}

/**
 * Another draft takes the place of the one that was seen. What an agent said of its own alone goes with it, unless the
 * founder writes on in that one.
 */
export function putDraft(store: Store, touch: Touch, row: ThreadRow, draft: KeptDraft | null) {
  const goesOn = row.draft && draft?.text && draft.by === 'founder'
  changeThread(store, touch, row, {
    draft: draft?.text ? JSON.stringify(draft) : null,
    draft_revision: row.draft_revision + 1,
    ...(!goesOn && !suggestionOf(row).suggested && { suggestion: null }),
  })
}
