// Customers' conversations in the founder's mailbox, each as the whole thread that Gmail makes of it.
import { DAY_MS } from '@quorvane/operating-contracts'
import type { ConversationPage, SourceConversation } from '../tool-server/support-tools.ts'
import { readWords } from './letter-words.ts'
import { findLetters } from './letters.ts'
import { readNews } from './news.ts'
import type { Mailbox } from './open-mailbox.ts'

/** How much of the past comes in when a mailbox is first read. */
const DAYS_BACK = 30
const LONGEST_THREAD = 100

export async function threadsSince(
  mailbox: Mailbox,
  cursor: string | null,
  now: Date,
): Promise<ConversationPage> {
  const since = new Date(now.getTime() - DAYS_BACK * DAY_MS)
  const { letters, ...page } = await readNews(mailbox, cursor, since)
  const threads = new Set(letters.flatMap(({ by, thread }) => (by === 'machine' ? [] : thread)))
  const conversations: SourceConversation[] = []
  for (const id of threads) {
    const thread = await readThread(mailbox, id)
    if (thread?.isCustomers) conversations.push(thread.conversation)
  }
  return { ...page, conversations }
}

export const threadOf = async (mailbox: Mailbox, id: string): Promise<SourceConversation | null> =>
  (await readThread(mailbox, id))?.conversation ?? null

async function readThread(mailbox: Mailbox, id: string) {
  const all = await findLetters(mailbox, { threadId: id })
  const [first] = all
  // Automatic letters, such as "out of office", answer nobody and ask for nothing.
  const letters = all.filter(({ by }) => by !== 'machine').slice(-LONGEST_THREAD)
  const latest = letters.findLast(({ by }) => by === 'person')
  if (!first || !latest) return null
  const words = await readWords(mailbox, letters)
  return {
    // What the founder began is no request for support, and what a machine began is a newsletter.
    isCustomers: first.by === 'person',
    conversation: {
      id,
      subject: first.subject.slice(0, 500),
      customer: latest.from.address,
      topic: 'Email',
      status: null,
      messages: letters.map(({ id, by, at }, place) => ({
        id,
        author: by === 'us' ? 'support' : 'customer',
        content: words[place] || 'This letter can’t be shown here. Read it in Gmail.',
        at,
      })),
    },
  }
}
