// Reads the founder's mailbox, and finds what certain people wrote. Nothing in it changes, also not what counts as read.
import { setImmediate as nextTurn } from 'node:timers/promises'
import { DAY_MS } from '@quorvane/operating-contracts'
import { ImapFlow } from 'imapflow'
import PostalMime from 'postal-mime'
import type { Means } from '../means.ts'
import { Refusal } from '../refusal.ts'
import { mailboxAccess } from './gmail-connection.ts'
import { HEAD, isAutomatic, isDraft, isOwn, timeOf } from './gmail-letter.ts'
import { fetchLetters, findLetters } from './gmail-lookups.ts'
import { withoutQuote } from './letter-quote.ts'
import { letterText } from './letter-text.ts'

export interface Correspondent {
  /** Empty where only the threads are known. */
  address: string
  /** The letters that were sent to them. Whoever answers in their threads counts, from whatever address. */
  sent: readonly string[]
  /** Only what came after it. */
  since: string
  /** Message ids that are on record already. */
  known: ReadonlySet<string>
}

export interface ReceivedLetter {
  messageId: string
  subject: string
  /** Without what it quotes. */
  text: string
  at: string
}

/** Attachments come after the words, and nobody reads longer ones. */
export const WHOLE = { source: { maxLength: 300_000 } }
const MOST_AT_ONCE = 20

export interface Mailbox {
  address: string
  /** What fails here is told as a refusal. */
  read<Found>(look: (client: ImapFlow) => Promise<Found>): Promise<Found>
}

/** The whole of Gmail's letters, open to be read only. */
export async function withMailbox<Result>(
  services: Means,
  workspaceId: string,
  work: (mailbox: Mailbox) => Promise<Result>,
): Promise<Result> {
  const { user, pass } = mailboxAccess(services, workspaceId)
  const { hostname, port, protocol } = new URL(services.gmail.inbox)
  const client = new ImapFlow({
    host: hostname,
    port: Number(port),
    secure: protocol === 'imaps:',
    auth: { user, pass },
    logger: false,
    connectionTimeout: 15_000,
    greetingTimeout: 15_000,
    socketTimeout: 60_000,
  })
  // It also tells of what the call under way fails with.
  client.on('error', () => {})
  const mailbox: Mailbox = { address: user, read: look => look(client).catch(refuse) }
  try {
    await mailbox.read(async () => {
      await client.connect()
      const all = (await client.list()).find(box => box.specialUse === '\\All')
      await client.mailboxOpen(all?.path ?? 'INBOX', { readOnly: true })
    })
    return await work(mailbox)
  } finally {
    client.close()
  }
}

function refuse(cause: unknown): never {
  if ((cause as { authenticationFailed?: boolean }).authenticationFailed)
    throw new Refusal('PRECONDITION_FAILED', 'Gmail refused the app password. Connect the mailbox again.')
  throw new Refusal('CONFLICT', 'Gmail could not be read. Try again in a while.')
}

/** The letters of each correspondent, in their order, the oldest first. */
export const readLetters = (
  services: Means,
  workspaceId: string,
  correspondents: readonly Correspondent[],
): Promise<ReceivedLetter[][]> =>
  withMailbox(services, workspaceId, mailbox =>
    mailbox.read(async client => {
      const letters: ReceivedLetter[][] = []
      for (const one of correspondents) letters.push(await lettersOf(client, mailbox.address, one))
      return letters
    }),
  )

async function lettersOf(client: ImapFlow, own: string, { address, sent, since, known }: Correspondent) {
  const threads = await threadsWith(client, sent)
  const places = [...(address ? [{ from: address }] : []), ...threads.map(threadId => ({ threadId }))]
  if (!places.length) return []
  const dayBefore = new Date(Date.parse(since) - DAY_MS)
  const found = await findLetters(client, { or: places, since: dayBefore })
  // The server finds the address also within longer ones, and knows days only, in a time zone of its own.
  const heads = await fetchLetters(client, found.slice(-MOST_AT_ONCE), HEAD)
  const letters: ReceivedLetter[] = []
  for (const head of heads) {
    const { uid, envelope } = head
    const at = new Date(timeOf(head)).toISOString()
    const isTheirs =
      envelope?.from?.some(from => from.address?.toLowerCase() === address.toLowerCase()) ||
      (threads.includes(head.threadId!) && !isOwn(head, own) && !isDraft(head) && !isAutomatic(head, own))
    if (!isTheirs || !envelope?.messageId || known.has(envelope.messageId) || at <= since) continue
    const [whole] = await fetchLetters(client, [uid], WHOLE)
    letters.push({
      messageId: envelope.messageId,
      subject: (envelope.subject ?? '').slice(0, 300),
      text: (await wordsOf(whole!.source)) || UNREADABLE,
      at,
    })
  }
  return letters
}

async function threadsWith(client: ImapFlow, messageIds: readonly string[]): Promise<string[]> {
  if (!messageIds.length) return []
  const found = await findLetters(client, {
    or: messageIds.map(messageId => ({ header: { 'message-id': messageId } })),
  })
  const letters = await fetchLetters(client, found, HEAD)
  return [...new Set(letters.map(({ threadId }) => threadId!))]
}

/** One letter that can't be read must not keep the others from the founder. */
const UNREADABLE = 'This answer can’t be shown here. Read it in your mailbox.'

/** Without what it quotes; empty when nobody can read it. */
export async function wordsOf(source: Buffer | undefined): Promise<string> {
  // A long letter takes a tenth of a second, and a thread may hold a hundred: whoever else waits goes in between.
  await nextTurn()
  const letter = await PostalMime.parse(source ?? '').catch(() => null)
  const text = letter?.text?.trim() || letterText(letter?.html ?? '')
  return withoutQuote(text)
}
