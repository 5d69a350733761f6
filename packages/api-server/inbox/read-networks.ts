// Brings the threads on record in line with what the networks tell. One account that fails hides no other.
import { randomUUID } from 'node:crypto'
import { DAY_MS, type SocialAccount } from '@quorvane/operating-contracts'
import {
  type Gathered,
  readCommentedPosts,
  readComments,
  readConversations,
  readMentions,
  readMessages,
} from '../integrations/zernio/inbox.ts'
import type { Means } from '../means.ts'
import { Refusal } from '../refusal.ts'
import {
  type OpenPublishing,
  type Publishing,
  publishingOf,
  requirePublishing,
} from '../social/publishing.ts'
import type { Store, Touch } from '../store/store.ts'
import { answersByThread } from './answers.ts'
import { withHeard } from './heard-late.ts'
import { stillHidden } from './hide-comment.ts'
import type { InboxKind } from './records.ts'
import {
  draftOf,
  findThread,
  type Listed,
  lastThere,
  listedOf,
  putDraft,
  type ThreadRow,
  tellingOf,
  type Words,
  wordsOf,
  writeWords,
} from './thread.ts'
import { feedCase } from './thread-case.ts'

export interface ThreadPlace {
  kind: InboxKind
  accountId: string
  externalId: string
}
export type Found = ThreadPlace & { listed: Listed; words?: Words | undefined }

export const threadAt = (store: Store, workspaceId: string, { kind, accountId, externalId }: ThreadPlace) =>
  store.get<ThreadRow>(
    'SELECT * FROM inbox_threads WHERE workspace_id = ? AND account_id = ? AND kind = ? AND external_id = ?',
    workspaceId,
    accountId,
    kind,
    externalId,
  )

/** Lists may tell a conversation that was begun from here under another id than the service did when it began. */
function begunHere(store: Store, workspaceId: string, { kind, accountId, externalId, listed }: Found) {
  if (kind !== 'conversation' || !listed.participantId) return
  const row = store.get<ThreadRow>(
    `SELECT * FROM inbox_threads WHERE workspace_id = ? AND account_id = ? AND kind = ?
       AND listed ->> '$.isUnlisted' AND listed ->> '$.participantId' = ?`,
    workspaceId,
    accountId,
    kind,
    listed.participantId,
  )
  if (row) store.run('UPDATE inbox_threads SET external_id = ? WHERE id = ?', externalId, row.id)
  return row
}

/** What is said in a thread comes along only when it was read too. */
export function keepThread(store: Store, touch: Touch, workspaceId: string, found: Found): string {
  const { listed, words, ...place } = found
  const known = threadAt(store, workspaceId, place) ?? begunHere(store, workspaceId, found)
  const id = known?.id ?? randomUUID()
  if (!known)
    store.insert('inbox_threads', {
      id,
      workspace_id: workspaceId,
      kind: place.kind,
      account_id: place.accountId,
      external_id: place.externalId,
      listed: '',
      words: '[]',
      created_at: store.now().toISOString(),
    })
  const before = known && listedOf(known)
  const kept = { handle: before?.handle, ...listed, readAs: words ? tellingOf(listed) : before?.readAs }
  store.run('UPDATE inbox_threads SET listed = ? WHERE id = ?', JSON.stringify(kept), id)
  if (!words || words.kind === 'mention') return id
  writeWords(store, id, known ? withKnown(store, known, words) : words)
  if (known) followWords(store, touch, findThread(store, workspaceId, id))
  return id
}

/** What networks tell late doesn't undo what is known here, and is heard all the same. */
function withKnown(store: Store, row: ThreadRow, words: Exclude<Words, { kind: 'mention' }>) {
  const before = wordsOf(row)
  const now = store.now()
  const answers = answersByThread(store, row.workspace_id).get(row.id) ?? []
  const heard = withHeard(words, before, { answers, now })
  return heard.kind === 'comments' && before.kind === 'comments'
    ? { ...heard, comments: stillHidden(heard.comments, before.comments, now) }
    : heard
}

/** What was made of a thread follows what is said there. */
function followWords(store: Store, touch: Touch, row: ThreadRow) {
  const draft = draftOf(row)
  if (draft?.answers !== undefined && draft.answers !== lastThere(wordsOf(row), draft.target))
    putDraft(store, touch, row, null)
  feedCase(store, touch, row)
}

/** After the last word with somebody for whom nothing is to be done any more, where each look costs money. */
export const STILL_HEARD_MS = 30 * DAY_MS

/** Each look into the inbox of X. */
export const costsMoney = ({ accounts }: Publishing, accountId: string) =>
  accounts.some(({ id, platform }) => id === accountId && platform === 'x')

/** The accounts to look into one by one, where the service would take money for a look into all. */
export function freeAccounts(publishing: Publishing, isFollowed: (accountId: string) => boolean) {
  const { accounts, selectedIds } = publishing
  const free = accounts.filter(({ id }) => !costsMoney(publishing, id) || isFollowed(id))
  return free.length < accounts.length
    ? free.map(({ id }) => id).filter(id => selectedIds.includes(id))
    : [undefined]
}

/** Reads every list anew, of one account or of all; answers what could not be read. */
export async function readInbox(services: Means, workspaceId: string, accountId?: string): Promise<string[]> {
  const publishing = requirePublishing(services, workspaceId)
  const { access, profileId } = publishing
  const errors = new Set<string>()
  const all = async <Row extends { accountId: string; at: string | null }>(
    read: Promise<Gathered<Row>>,
    tell: (row: Row, account: SocialAccount) => ThreadPlace & { listed: Omit<Listed, 'at'> },
  ): Promise<Found[]> => {
    const { rows, errors: faults } = await read.catch(cause => ({ rows: [], errors: [sentenceOf(cause)] }))
    for (const fault of faults) errors.add(fault)
    return rows.flatMap(row => {
      const account = chosenAccount(publishing, row.accountId)
      if (!account) return []
      const { listed, ...place } = tell(row, account)
      return [
        { ...place, listed: { ...listed, at: row.at ?? firstSeen(services.store, workspaceId, place) } },
      ]
    })
  }
  const place = { profileId, ...(accountId && { accountId }) }
  const found = await Promise.all([
    all(
      readConversations(access, place),
      ({ id, participant, participantId, preview, isUnread, unreadCount }, account) => ({
        kind: 'conversation',
        accountId: account.id,
        externalId: id,
        listed: { ...of(account), who: participant, participantId, text: preview, isUnread, unreadCount },
      }),
    ),
    all(readCommentedPosts(access, place), ({ id, text, commentCount }, account) => ({
      kind: 'comments',
      accountId: account.id,
      externalId: id,
      listed: { ...of(account), who: '', text, commentCount },
    })),
    all(readMentions(access, place), ({ id, author, text, url }, account) => ({
      kind: 'mention',
      accountId: account.id,
      externalId: id,
      listed: { ...of(account), who: author, text, url },
    })),
  ])
  const threads = await withWords(services, workspaceId, publishing, found.flat(), errors)
  services.store.write(touch => {
    for (const thread of threads) {
      const id = keepThread(services.store, touch, workspaceId, thread)
      // Where the thread is open, “Done” would settle what isn't shown yet.
      if (thread.words) touch({ workspaceId, entity: 'inbox_thread', id })
    }
  })
  return [...errors]
}

/** For whoever is told the whole inbox: where no network can be asked, as it was last known. */
export const lookAtInbox = async (services: Means, workspaceId: string): Promise<string[]> =>
  publishingOf(services.store, workspaceId)
    ? readInbox(services, workspaceId).catch(cause => [sentenceOf(cause)])
    : []

/** The time of a thread whose network tells none. */
function firstSeen(store: Store, workspaceId: string, place: ThreadPlace): string {
  const known = threadAt(store, workspaceId, place)
  return known ? listedOf(known).at : store.now().toISOString()
}

const of = ({ platform, label }: SocialAccount) => ({ platform, accountLabel: label })

/** Only what arrives on the accounts that the company publishes to. */
export const chosenAccount = ({ accounts, selectedIds }: OpenPublishing, accountId: string) =>
  accounts.find(({ id }) => id === accountId && selectedIds.includes(id))

/** More at once would use up what the service allows in a minute; the next look goes on with the others. */
const MOST_THREADS = 15

/** When a thread was last asked for in vain: it waits behind all others, or many of them would bar the way. */
const missed = new Map<string, number>()

/** Lists don't say who wrote last, so the threads in which something was said are read. */
async function withWords(
  { store }: Means,
  workspaceId: string,
  publishing: OpenPublishing,
  found: Found[],
  errors: Set<string>,
): Promise<Found[]> {
  const keyOf = ({ kind, accountId, externalId }: Found) =>
    [workspaceId, kind, accountId, externalId].join(' ')
  const missedAt = (thread: Found) => missed.get(keyOf(thread)) ?? 0
  const changed = found
    .filter(thread => {
      const known = thread.kind !== 'mention' && threadAt(store, workspaceId, thread)
      return thread.kind !== 'mention' && (!known || listedOf(known).readAs !== tellingOf(thread.listed))
    })
    .sort(
      (one, other) =>
        missedAt(one) - missedAt(other) || Date.parse(other.listed.at) - Date.parse(one.listed.at),
    )
  const read = new Map<Found, Words>()
  await Promise.all(
    changed.slice(0, MOST_THREADS).map(async thread => {
      try {
        read.set(thread, await readWords(publishing, thread))
        missed.delete(keyOf(thread))
      } catch (cause) {
        missed.set(keyOf(thread), store.now().getTime())
        errors.add(sentenceOf(cause))
      }
    }),
  )
  return found.flatMap(thread => {
    const words = read.get(thread)
    // Of a post's comments nothing is told before they were read.
    const isUnknown = thread.kind === 'comments' && !words && !threadAt(store, workspaceId, thread)
    return isUnknown ? [] : { ...thread, words }
  })
}

/** Reads what is said in one thread. */
export async function readWords(
  { access }: OpenPublishing,
  { kind, accountId, externalId }: ThreadPlace,
): Promise<Words> {
  switch (kind) {
    case 'conversation':
      return { kind, messages: await readMessages(access, { conversationId: externalId, accountId }) }
    case 'comments':
      return { kind, comments: await readComments(access, { postId: externalId, accountId }) }
    case 'mention':
      return { kind }
  }
}

export function sentenceOf(cause: unknown): string {
  if (cause instanceof Refusal) return cause.message
  throw cause
}
