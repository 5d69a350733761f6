// What leads wrote to the founder's mailbox, and what they were answered there, be it in Gmail itself or in a case.
import { DAY_MS } from '@quorvane/operating-contracts'
import { isSameAddress } from '../integrations/gmail/email-address.ts'
import type { Letter } from '../integrations/gmail/letter.ts'
import { readWords } from '../integrations/gmail/letter-words.ts'
import { findLetters, findThreads, inOrder, MOST_TERMS } from '../integrations/gmail/letters.ts'
import { type Mailbox, withMailbox } from '../integrations/gmail/open-mailbox.ts'
import type { Means } from '../means.ts'
import { Refusal } from '../refusal.ts'
import { cut } from '../text.ts'
import type { Bounce, Said } from './keep-said.ts'
import { type Correspondent, type SortedLetters, sortLetters } from './letter-owner.ts'

/** The next look goes on with the others. */
const MOST_LETTERS = 100

interface Wanted {
  /** Everybody whose letters could be taken for those of another. */
  leads: readonly Correspondent[]
  /** Those who are asked for. */
  ids: readonly string[]
  keep(leadId: string, said: Said[], address: string | null): void
  keepBounces(leadId: string, bounces: Bounce[]): void
}

/** Keeps what it finds of each lead at once: what can't be read of one is told in the end, and holds up no other. */
export const readLeadLetters = (
  services: Means,
  workspaceId: string,
  { leads, ids, keep, keepBounces }: Wanted,
) =>
  withMailbox(services, workspaceId, async mailbox => {
    const faults: Refusal[] = []
    const trying = (work: Promise<void>) =>
      work.catch(cause => {
        if (!(cause instanceof Refusal)) throw cause
        faults.push(cause)
      })
    async function readOf(some: Correspondent[]) {
      const letters = await lettersWith(mailbox, some)
      const sorted = sortLetters(letters, leads, mailbox.address)
      for (const lead of some) {
        const { id, known, sentAt } = lead
        const news = sorted
          .of(id)
          .filter(
            ({ letter }) => letter.id.startsWith('<') && !known.includes(letter.id) && letter.at > sentAt[0]!,
          )
        const said = saidIn(mailbox, news.slice(0, MOST_LETTERS))
        await trying(said.then(said => keep(id, said, sorted.addressOf(id))))
        await trying(bouncesIn(mailbox, letters, lead).then(bounces => keepBounces(id, bounces)))
      }
    }
    const asked = leads
      .filter(({ id }) => ids.includes(id))
      // Whoever tries this out writes to themselves, and all letters in the mailbox went to it or came from it.
      .map(lead => ({
        ...lead,
        addresses: lead.addresses.filter(one => !isSameAddress(one, mailbox.address)),
      }))
      .filter(lead => termsOf(lead).length)
    for (const some of inParts(asked)) await trying(readOf(some))
    if (faults[0]) throw faults[0]
  })

const termsOf = ({ addresses, sent }: Correspondent) => [
  ...addresses.flatMap(address => [{ from: address }, { to: address }]),
  ...sent.map(id => ({ header: { 'message-id': id } })),
]

function inParts(leads: readonly Correspondent[]): Correspondent[][] {
  const parts: Correspondent[][] = []
  let terms = MOST_TERMS
  for (const lead of leads) {
    terms += termsOf(lead).length
    if (terms > MOST_TERMS) {
      parts.push([])
      terms = termsOf(lead).length
    }
    parts.at(-1)!.push(lead)
  }
  return parts
}

/** Also what others wrote in their threads. */
async function lettersWith(mailbox: Mailbox, leads: readonly Correspondent[]): Promise<Letter[]> {
  const first = Math.min(...leads.map(({ sentAt }) => Date.parse(sentAt[0]!)))
  // The server knows days only, in a time zone of its own.
  const since = new Date(first - DAY_MS)
  const theirs = await findLetters(mailbox, { or: leads.flatMap(termsOf), since })
  const around = await findThreads(
    mailbox,
    theirs.map(({ thread }) => thread),
    since,
  )
  return inOrder([...new Map([...theirs, ...around].map(letter => [letter.id, letter])).values()])
}

async function saidIn(mailbox: Mailbox, found: ReturnType<SortedLetters['of']>): Promise<Said[]> {
  const words = found.length
    ? await readWords(
        mailbox,
        found.map(({ letter }) => letter),
      )
    : []
  return found.map(({ letter: { id, subject, at, from }, isOurs }, place) => ({
    kind: isOurs ? 'sent' : 'reply',
    messageId: id,
    subject: subject.slice(0, 300),
    text: words[place] || UNREADABLE,
    at,
    ...(!isOurs && { from: from.address }),
  }))
}

/** The mail server tries again, and says so if it gives up. */
const DELAY = /^(delivery status notification \(delay\)|delivery delayed|delayed mail|warning:)/i

/** Those to this lead that did not arrive. */
async function bouncesIn(
  mailbox: Mailbox,
  letters: readonly Letter[],
  { sent, bounces }: Correspondent,
): Promise<Bounce[]> {
  const found = letters.filter(
    ({ id, isBounce, subject, answers: [letter = ''] }) =>
      isBounce && !DELAY.test(subject) && sent.includes(letter) && !bounces.includes(id),
  )
  const words = found.length ? await readWords(mailbox, found) : []
  return found.map(({ id, at, answers: [letter = ''] }, place) => {
    const why = words[place]!.replace(/\s+/g, ' ')
    const to = letters.find(one => one.id === letter)?.to ?? []
    // It may have reached the others.
    const named = to.filter(address => why.toLowerCase().includes(address))
    const missed = (named.length ? named : to).join(' and ') || 'them'
    const text = `The letter to ${missed} did not arrive.${why && ` The mail server says: ${cut(why, 600)}`}`
    return { id, answers: letter, text, at }
  })
}

/** One letter that can't be read must not keep the others from the founder. */
const UNREADABLE = 'This answer can’t be shown here. Read it in your mailbox.'
