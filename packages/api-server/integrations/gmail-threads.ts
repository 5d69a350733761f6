// Customers' conversations in the founder's mailbox, each as the whole thread that Gmail makes of it.
import { DAY_MS } from '@quorvane/operating-contracts'
import type { ImapFlow } from 'imapflow'
import { type Mailbox, WHOLE, wordsOf } from './gmail-inbox.ts'
import { answerAddress, HEAD, isAutomatic, isDraft, isOwn, timeOf } from './gmail-letter.ts'
import { fetchLetters, findLetters } from './gmail-lookups.ts'
import type { ConversationPage, SourceConversation } from './tool-server/support-tools.ts'

/** How much of the past comes in when a mailbox is first read. */
const DAYS_BACK = 30
const LETTERS_A_PAGE = 50
const LONGEST_THREAD = 100

/** The cursor is the last letter that was looked at; the mailbox says when it has numbered them anew. */
export const threadsSince = (mailbox: Mailbox, cursor: string | null, now: Date): Promise<ConversationPage> =>
  mailbox.read(async client => {
    const { uidValidity, uidNext } = client.mailbox || {}
    if (!uidValidity || !uidNext) throw new Error('The mailbox did not say how it numbers its letters.')
    const [numbering, seen] = cursor?.split(':') ?? []
    const last = numbering === String(uidValidity) ? Number(seen) : null
    const wanted =
      last === null ? { since: new Date(now.getTime() - DAYS_BACK * DAY_MS) } : { uid: `${last + 1}:*` }
    // "*" is the newest letter, also when it was seen before.
    const found = (await findLetters(client, wanted)).filter(uid => uid > (last ?? 0))
    const page = found.slice(0, LETTERS_A_PAGE)
    const letters = await fetchLetters(client, page, HEAD)
    const threads = new Set(
      letters.flatMap(letter =>
        isAutomatic(letter, mailbox.address) || isDraft(letter) ? [] : (letter.threadId ?? []),
      ),
    )
    const conversations: SourceConversation[] = []
    for (const id of threads) {
      const thread = await readThread(client, mailbox.address, id)
      if (thread?.isCustomers) conversations.push(thread.conversation)
    }
    const more = found.length > page.length
    const reached = page.at(-1) ?? last ?? uidNext - 1
    return { conversations, cursor: `${uidValidity}:${reached}`, more }
  })

export const threadOf = (mailbox: Mailbox, id: string): Promise<SourceConversation | null> =>
  mailbox.read(async client => (await readThread(client, mailbox.address, id))?.conversation ?? null)

async function readThread(client: ImapFlow, own: string, id: string) {
  const uids = await findLetters(client, { threadId: id })
  const heads = (await fetchLetters(client, uids, HEAD))
    .filter(letter => !isDraft(letter))
    .sort((a, b) => timeOf(a) - timeOf(b) || a.uid - b.uid)
  const [first] = heads
  // Automatic letters, such as "out of office", answer nobody and ask for nothing.
  const letters = heads.filter(letter => !isAutomatic(letter, own)).slice(-LONGEST_THREAD)
  const latest = letters.findLast(letter => !isOwn(letter, own))
  if (!first || !latest) return null
  // What the founder began is no request for support, and what a machine began is a newsletter.
  const isCustomers = !isOwn(first, own) && !isAutomatic(first, own)
  const wholes = await fetchLetters(
    client,
    letters.map(({ uid }) => uid),
    WHOLE,
  )
  const messages: SourceConversation['messages'] = []
  for (const [at, letter] of letters.entries())
    messages.push({
      id: letter.envelope?.messageId || letter.emailId || String(letter.uid),
      author: isOwn(letter, own) ? 'support' : 'customer',
      content: (await wordsOf(wholes[at]!.source)) || 'This letter can’t be shown here. Read it in Gmail.',
      at: new Date(timeOf(letter)).toISOString(),
    })
  const subject = (first.envelope?.subject ?? '').slice(0, 500)
  return {
    isCustomers,
    conversation: {
      id,
      subject,
      customer: answerAddress(latest, own),
      topic: 'Email',
      status: null,
      messages,
    },
  }
}
