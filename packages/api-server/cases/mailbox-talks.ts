// Which letters make up a customer's case. Gmail groups them by their subject: in one thread there may be two customers
// whose forms look alike, and one customer may go on in another thread. So each letter belongs where the letters do that it
// names, on record or in the mailbox, and only one that names none is sorted by who wrote it.
import { isSameAddress, oneAddress } from '../integrations/gmail/email-address.ts'
import { isNotice, type Letter } from '../integrations/gmail/letter.ts'
import { hasFile, readWords } from '../integrations/gmail/letter-words.ts'
import { findThreads, inOrder } from '../integrations/gmail/letters.ts'
import type { Mailbox } from '../integrations/gmail/open-mailbox.ts'
import type { SourceConversation, SourceMessage } from '../integrations/tool-server/support-tools.ts'
import { type KnownTalk, type MailboxRecord, threadIn } from './mailbox-record.ts'

const LONGEST_TALK = 100

interface Talk {
  id: string
  letters: Letter[]
  known?: KnownTalk
}

/**
 * All customers' conversations that have letters in these threads, each whole. A website's form may write into one thread
 * for years: those that aren't on record count only with news in them.
 */
export async function readTalks(
  mailbox: Mailbox,
  record: MailboxRecord,
  threads: Iterable<string>,
  news: readonly Letter[] = [],
): Promise<SourceConversation[]> {
  const isNew = ({ id }: Letter) => news.some(one => one.id === id)
  // Whoever had been given up, and is a lead again, is heard by Sales alone once their case is closed.
  const isBackInSales = ({ known }: Talk) =>
    news.length > 0 && known?.offer && known.isClosed && record.isToPursuedLead(known.offer)
  const seen = new Set<string>()
  let letters: Letter[] = []
  let talks: Talk[] = []
  for (let wanted = [...threads]; wanted.length; ) {
    for (const thread of wanted) seen.add(thread)
    const found = await findThreads(mailbox, wanted)
    const answered = new Set(found.flatMap(({ by, answers }) => (by === 'us' ? answers : [])))
    // A notice is as good as not there, unless it has a case, or the founder answered whom it names.
    const counts = (letter: Letter) =>
      !isNotice(letter) ||
      letter.by === 'us' ||
      record.talkWith(letter.id) ||
      (answered.has(letter.id) && !isSameAddress(letter.from.address, letter.writer))
    letters = inOrder([...letters, ...found.filter(counts)])
    talks = talksOf(letters, record)
    wanted = [...new Set(talks.flatMap(({ known }) => known?.threads ?? []))].filter(id => !seen.has(id))
  }
  const conversations: SourceConversation[] = []
  for (const talk of talks)
    if (
      talk.letters.length &&
      !isBackInSales(talk) &&
      (talk.known || (talk.letters.some(one => isNew(one) && begins(one, talk)) && isCustomers(talk, record)))
    )
      conversations.push(await conversationOf(mailbox, talk, record))
  return conversations
}

/** Where a notice comes first, only whom it names makes a case, or who answers what the company wrote to them. */
function begins({ writer, answers }: Letter, { letters }: Talk): boolean {
  const [first] = letters
  if (!first || !isNotice(first) || first.by === 'us') return true
  const isNamed = (address: string) => isSameAddress(address, first.from.address)
  return (
    isNamed(writer) || letters.some(({ id, by, to }) => id === answers[0] && by === 'us' && to.some(isNamed))
  )
}

/**
 * What the founder began is no request for support, unless somebody who was won as a customer writes there later. What a
 * machine began is a newsletter.
 */
function isCustomers({ letters }: Talk, record: MailboxRecord): boolean {
  const [first] = letters
  const last = letters.findLast(({ by }) => by !== 'machine')
  return (
    // An answer under another subject stands in a thread without the letter to the lead.
    (first?.by === 'person' && !first.answers.some(id => record.isToPursuedLead(id, first.writer))) ||
    (first?.by === 'us' && last?.by === 'person' && record.isToFormerLead(first.id, last.at))
  )
}

function talksOf(letters: Letter[], record: MailboxRecord): Talk[] {
  const talks = new Map<string, Talk>()
  const placed = new Map<string, Talk>()
  const put = (talk: Talk) => {
    if (!talks.has(talk.id)) talks.set(talk.id, talk)
    return talks.get(talk.id)!
  }
  const onRecord = (known: KnownTalk | undefined) => known && put({ id: known.id, letters: [], known })
  const withLetter = (id: string) => placed.get(id) ?? onRecord(record.talkWith(id))

  function inThread({ thread, by, from, to, answers }: Letter): Talk | undefined {
    record.talksIn(thread).forEach(onRecord)
    const here = [...talks.values()].filter(
      ({ id, letters, known }) =>
        threadIn(id) === thread ||
        known?.threads.includes(thread) ||
        letters.some(one => one.thread === thread),
    )
    const others = by === 'us' ? to : [from.address]
    const theirs =
      here.find(talk => others.some(address => isSameAddress(customerOf(talk), address))) ??
      here.find(talk => others.some(address => isAsked(talk, address)))
    // Whoever only had a say in another's talk may begin one of their own.
    if (theirs || (by === 'person' && !answers.length)) return theirs
    // Otherwise, what it answers was deleted, unless a talk begins with an answer to the same: that went out elsewhere.
    // Offers to several people are talks of their own.
    return (
      here.find(talk => others.some(address => hasWritten(talk, address))) ??
      here.find(talk =>
        answers.length ? talk.letters[0]?.answers[0] !== answers[0] : by !== 'us' || !isOffer(talk),
      )
    )
  }

  for (const letter of letters) {
    const { id, thread, answers } = letter
    let talk = withLetter(id)
    for (const answered of answers) talk ??= withLetter(answered)
    talk ??= inThread(letter)
    talk ??= put({ id: talks.has(thread) ? `${thread} ${id}` : thread, letters: [] })
    talk.letters.push(letter)
    placed.set(id, talk)
  }
  return [...talks.values()]
}

/** The company wrote to them there. */
const isAsked = ({ letters }: Talk, address: string) =>
  letters.some(({ by, to }) => by === 'us' && to.some(one => isSameAddress(one, address)))

const hasWritten = ({ letters }: Talk, address: string) =>
  letters.some(({ by, from }) => by !== 'us' && isSameAddress(from.address, address))

/** The company wrote first, as to a lead. */
const isOffer = ({ known, letters: [first] }: Talk) => (known ? known.offer !== null : first?.by === 'us')

/** Who asked. Once their first letter is deleted, or where the company began, only the record knows. */
function customerOf({ known, letters }: Talk): string {
  const first = letters.find(({ by }) => by === 'person')
  const isThere = !known || (!known.offer && letters.some(({ id }) => id === known.first))
  return (isThere && first?.from.address) || known?.customer || ''
}

/** One that looks like an address could pass for another customer. */
const nameOf = ({ letters }: Talk, customer: string) =>
  letters.findLast(
    ({ from: { address, name } }) =>
      name && !name.normalize('NFKC').includes('@') && isSameAddress(address, customer),
  )?.from.name

/** Who makes a case of an offer: whoever calls first once nobody pursues them, and wasn't brought in by the company. */
function callerIn({ letters }: Talk, record: MailboxRecord): string | undefined {
  const offer = letters[0]!
  const asked = peopleAsked(letters, offer.to[0] ?? '')
  return letters.find(
    ({ by, from, at }) =>
      by === 'person' && !asked.has(oneAddress(from.address)) && record.isToFormerLead(offer.id, at),
  )?.from.address
}

async function conversationOf(
  mailbox: Mailbox,
  talk: Talk,
  record: MailboxRecord,
): Promise<SourceConversation> {
  const customer = (!talk.known && isOffer(talk) && callerIn(talk, record)) || customerOf(talk)
  // Automatic letters, such as "out of office", answer nobody and ask for nothing.
  const letters = talk.letters.filter(({ by, isBounce }) => by !== 'machine' || isBounce).slice(-LONGEST_TALK)
  const words = await readWords(mailbox, letters)
  const { known, letters: all } = talk
  const asked = peopleAsked(all, customer)
  const isWhole = !known || all.some(({ id }) => id === known.first)
  return {
    id: talk.id,
    subject: isWhole ? all[0]!.subject.slice(0, 500) : known.subject,
    customer,
    customerName: nameOf(talk, customer),
    topic: 'Email',
    status: null,
    messages: letters.map((letter, at) => ({
      ...writerOf(letter, customer, asked),
      id: letter.id,
      content: words[at] || 'This letter can’t be shown here. Read it in Gmail.',
      hasFile: words[at] !== '' && hasFile(letter),
      at: letter.at,
      thread: letter.thread,
    })),
  }
}

/**
 * Whom the company brought in, such as a supplier. Who wrote first by themselves may be the customer at another address;
 * who first answers a letter that is gone was asked in that one, and who first answers one to a supplier does so for them.
 */
function peopleAsked(letters: Letter[], customer: string): Set<string> {
  const [first] = letters
  // An offer, which answers nothing, may have gone to a shared address of the customer's.
  const offered = first?.by === 'us' && !first.answers.length ? first.to : []
  const wrote = new Set([customer, ...offered].map(oneAddress))
  const asked = new Set<string>()
  const withCustomer = new Set(letters.map(({ id }) => id))
  for (const { id, by, from, to, answers } of letters) {
    const writer = oneAddress(from.address)
    if (by === 'us') {
      for (const address of to.map(oneAddress)) if (!wrote.has(address)) asked.add(address)
      if (to.length && to.every(address => asked.has(oneAddress(address)))) withCustomer.delete(id)
    } else if (!wrote.has(writer) && answers[0] && !withCustomer.has(answers[0])) asked.add(writer)
    else wrote.add(writer)
  }
  return asked
}

/** Everybody but the customer and the company is named, and so is whom else the company asked. */
function writerOf(
  { by, from, to, isBounce }: Letter,
  customer: string,
  asked: Set<string>,
): Pick<SourceMessage, 'author' | 'writer' | 'to'> {
  if (isBounce) return { author: 'customer', writer: 'Mail delivery' }
  if (by === 'us') {
    const isAside = to.length > 0 && to.every(address => asked.has(oneAddress(address)))
    return { author: 'support', ...(isAside && { writer: `Support to ${to.join(', ')}`, to: [] }) }
  }
  if (isSameAddress(from.address, customer)) return { author: 'customer' }
  const writer = from.name ? `${from.name} (${from.address})` : from.address
  return { author: 'customer', writer: by === 'unproven' ? `Not proven to be ${writer}` : writer }
}
