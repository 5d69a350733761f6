// What certain people wrote.
import { DAY_MS } from '@quorvane/operating-contracts'
import type { Means } from '../../means.ts'
import { oneAddress } from './email-address.ts'
import { readWords } from './letter-words.ts'
import { findLetters } from './letters.ts'
import { type Mailbox, withMailbox } from './open-mailbox.ts'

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

const MOST_AT_ONCE = 20

/** The letters of each correspondent, in their order, the oldest first. */
export const readLetters = (
  services: Means,
  workspaceId: string,
  correspondents: readonly Correspondent[],
): Promise<ReceivedLetter[][]> =>
  withMailbox(services, workspaceId, async mailbox => {
    const letters: ReceivedLetter[][] = []
    for (const one of correspondents) letters.push(await lettersOf(mailbox, one))
    return letters
  })

async function lettersOf(mailbox: Mailbox, { address, sent, since, known }: Correspondent) {
  const threads = await threadsWith(mailbox, sent)
  const places = [...(address ? [{ from: address }] : []), ...threads.map(threadId => ({ threadId }))]
  if (!places.length) return []
  const dayBefore = new Date(Date.parse(since) - DAY_MS)
  const found = await findLetters(mailbox, { or: places, since: dayBefore })
  // The server finds the address also within longer ones, and knows days only, in a time zone of its own.
  const theirs = found.slice(-MOST_AT_ONCE).filter(letter => {
    const isTheirs =
      oneAddress(letter.from.address) === oneAddress(address) ||
      (threads.includes(letter.thread) && letter.by === 'person')
    return isTheirs && letter.id.startsWith('<') && !known.has(letter.id) && letter.at > since
  })
  const words = await readWords(mailbox, theirs)
  return theirs.map(({ id, subject, at }, place) => ({
    messageId: id,
    subject: subject.slice(0, 300),
    text: words[place] || UNREADABLE,
    at,
  }))
}

async function threadsWith(mailbox: Mailbox, messageIds: readonly string[]): Promise<string[]> {
  if (!messageIds.length) return []
  const letters = await findLetters(mailbox, {
    or: messageIds.map(messageId => ({ header: { 'message-id': messageId } })),
  })
  return [...new Set(letters.map(({ thread }) => thread))]
}

/** One letter that can't be read must not keep the others from the founder. */
const UNREADABLE = 'This answer can’t be shown here. Read it in your mailbox.'
