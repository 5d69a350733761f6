import { emptySalesLead, type SalesLead } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { type Mailbox, startMailbox } from '../testing/mailbox/stand-in.ts'
import { waitingLeads } from './due-leads.ts'
import { readAllReplies } from './sync-replies.ts'

const ADA = 'ada@harbour.example'
const clock = { now: new Date() }
let mailbox: Mailbox
let at: FounderAtWork
let own: { workspaceSlug: string }
let workspaceId: string
let connectionId: string

beforeAll(async () => {
  mailbox = await startMailbox({ own: ADA, now: () => clock.now })
  at = await founderAtWork({ now: () => clock.now, clocks: false, gmail: mailbox.gmail })
})
afterAll(async () => {
  await at.close()
  await mailbox.close()
})
beforeEach(async () => {
  clock.now = new Date('2026-03-10T12:00:00Z')
  mailbox.empty()
  const { id, slug } = await at.founder.createWorkspace({ name: 'Harbour', timezone: 'UTC' })
  own = { workspaceSlug: slug }
  workspaceId = id
  const gmail = { workspaceId, email: ADA, password: 'abcd' }
  ;({ connectionId } = await at.founder.saveGmailConnection(gmail))
})

const later = (seconds = 1) => {
  clock.now = new Date(clock.now.getTime() + seconds * 1000)
}
const read = async (recordId: string) =>
  (await at.founder.getSalesRecord({ ...own, recordId })).record.document as SalesLead
/** What stands in a lead's history of letters, without our first one. */
const heard = async (recordId: string) =>
  (await read(recordId)).activities
    .filter(({ kind }) => kind === 'reply' || kind === 'sent')
    .slice(1)
    .map(({ kind, text }) => `${kind}: ${text}`)
const summary = async (recordId: string) =>
  (await at.founder.listSalesRecords(own)).leads.find(({ id }) => id === recordId)!

/** Writes to a lead from here; answers the letter as the mailbox has it. */
async function writes(recordId: string, text: string, subject = 'Berths') {
  const lead = await read(recordId)
  const draft = { id: text, kind: 'draft' as const, subject, text, at: clock.now.toISOString() }
  const { document } = await at.founder.saveSalesRecord({
    ...own,
    recordId,
    expectedRevision: lead.revision,
    document: { ...lead, activities: [...lead.activities, draft] },
  })
  later()
  await at.founder.sendSalesDraftEmail({
    ...own,
    recordId,
    activityId: text,
    expectedRevision: document.revision,
  })
  later()
  return mailbox.letters.at(-1)!
}
async function lead(title: string, email: string) {
  const document = { ...emptySalesLead(clock.now.toISOString()), title, email }
  const { id } = await at.founder.saveSalesRecord({ ...own, document })
  return { id, letter: await writes(id, `Hi ${title}`) }
}
const comes = (from: string, text: string, more: Partial<Parameters<Mailbox['write']>[0]> = {}) => {
  later()
  return mailbox.write({ from, text, ...more })
}
const unread = async () =>
  (await at.founder.listNotifications({ workspaceId })).items.flatMap(one => (one.readAt ? [] : one.body))
const sync = (recordId?: string) => at.founder.syncSalesReplies({ ...own, recordId })

it('takes no machine for an answer, and reads the oldest of many letters', async () => {
  const ann = await lead('Ann', 'ann@club.example')
  comes('ann@club.example', 'Yes, call me!', { answers: ann.letter })
  comes('ann@club.example', 'I am away', { answers: ann.letter, head: ['Auto-Submitted: auto-replied'] })
  for (let week = 1; week <= 24; week++)
    comes('ann@club.example', `News ${week}`, { head: ['List-Unsubscribe: <mailto:off@club.example>'] })
  await sync()
  expect(await heard(ann.id)).toEqual(['reply: Yes, call me!'])
  const bo = await lead('Bo', 'bo@club.example')
  const many = Array.from({ length: 25 }, (_, at) => `Question ${at}`)
  for (const text of many) comes('bo@club.example', text)
  await sync()
  expect(await heard(bo.id)).toEqual(many.map(text => `reply: ${text}`))
})

it('waits no longer for who was answered in Gmail itself, and still for who wrote after that', async () => {
  const ann = await lead('Ann', 'ann@club.example')
  const yes = comes('ann@club.example', 'Yes?', { answers: ann.letter })
  await sync()
  await sync()
  expect(await summary(ann.id)).toMatchObject({ unansweredReply: true, dueDate: '2026-03-10' })
  expect(await unread()).toEqual(['Yes?'])
  const answer = comes(ADA, 'Tuesday at ten', { to: 'ann@club.example', answers: yes })
  // A colleague is asked in the same thread; that answers nobody.
  comes(ADA, 'Is Tuesday free?', { to: 'per@harbour.example', answers: answer })
  await sync()
  expect(await heard(ann.id)).toEqual(['reply: Yes?', 'sent: Tuesday at ten'])
  expect(await summary(ann.id)).toMatchObject({ unansweredReply: false, dueDate: '2026-03-17' })
  expect(await unread()).toEqual([])
  comes('ann@club.example', 'Fine', { answers: answer })
  await sync()
  expect(await summary(ann.id)).toMatchObject({ unansweredReply: true, lastReply: 'Fine' })
  expect(await unread()).toEqual(['Fine'])
  await writes(ann.id, 'Until then!')
  expect(await unread()).toEqual([])
})

it.each([
  ['won', { type: 'move', stageId: 'won' }],
  ['lost', { type: 'no_response' }],
] as const)('tells of who writes once they are %s, unless that becomes a case', async (stands, event) => {
  const told = () => waitingLeads(at.services.store, workspaceId)
  const ann = await lead('Ann', 'ann@club.example')
  const { revision: expectedRevision } = await read(ann.id)
  await at.founder.moveSalesLead({ ...own, recordId: ann.id, expectedRevision, event })
  comes('ann@club.example', 'Can we begin on Monday?', { answers: ann.letter })
  await sync()
  const document = await read(ann.id)
  expect(document).toMatchObject({ status: event.type === 'move' ? 'active' : 'lost' })
  // What is noted of them meanwhile answers nobody.
  const noted = { expectedRevision: document.revision, document: { ...document, notes: 'Is back.' } }
  await at.founder.saveSalesRecord({ ...own, recordId: ann.id, ...noted })
  expect(await unread()).toEqual(['Can we begin on Monday?'])
  expect(told()).toEqual([`[Ann](/sales/${ann.id}): ${stands}, and wrote since`])
  await at.founder.markAllNotificationsRead({ workspaceId })
  expect(told()).toEqual([])
  await at.founder.configureCxConnection({ ...own, configuration: { source: 'gmail', paused: false } })
  comes('ann@club.example', 'Did you get it?', { answers: ann.letter })
  // Whichever is read first.
  await sync()
  await at.founder.syncCxConnection({ ...own, connectionId })
  await sync()
  expect(await unread()).toEqual([])
  // What the founder began in Gmail makes no case.
  const invoice = comes(ADA, 'The invoice', { to: 'ann@club.example', subject: 'Invoice' })
  comes('ann@club.example', 'Its sum is wrong', { answers: invoice, subject: 'Re: Invoice' })
  await at.founder.syncCxConnection({ ...own, connectionId })
  await sync()
  expect(await unread()).toEqual(['Its sum is wrong'])
})

it('goes on with a lost lead who answered as with any other once they are reopened', async () => {
  const ann = await lead('Ann', 'ann@club.example')
  const move = async (type: 'no_response' | 'reopen') => {
    const { revision: expectedRevision } = await read(ann.id)
    await at.founder.moveSalesLead({ ...own, recordId: ann.id, expectedRevision, event: { type } })
  }
  await move('no_response')
  comes('ann@club.example', 'We go on after all!', { answers: ann.letter })
  await sync()
  await move('reopen')
  const waits = { stageId: 'replied', unansweredReply: true, dueDate: '2026-03-10' }
  expect(await summary(ann.id)).toMatchObject(waits)
})

it('gives no lead a day again that the founder wants to hear of no more', async () => {
  const ann = await lead('Ann', 'ann@club.example')
  const yes = comes('ann@club.example', 'We take it!', { answers: ann.letter })
  await sync()
  const { revision: expectedRevision, ...won } = await read(ann.id)
  const document = { ...won, revision: expectedRevision, dueDate: null }
  await at.founder.saveSalesRecord({ ...own, recordId: ann.id, expectedRevision, document })
  comes(ADA, 'Welcome!', { to: 'ann@club.example', answers: yes })
  await sync()
  expect(await summary(ann.id)).toMatchObject({ unansweredReply: false, dueDate: null })
})

it('goes back to the day of a call once the founder answers who agreed to it', async () => {
  const ann = await lead('Ann', 'ann@club.example')
  const setDay = async (dueDate: string) => {
    const document = { ...(await read(ann.id)), dueDate, nextStep: 'Call' }
    await at.founder.saveSalesRecord({
      ...own,
      recordId: ann.id,
      expectedRevision: document.revision,
      document,
    })
  }
  const agrees = (text: string) => comes('ann@club.example', text, { answers: ann.letter })
  // The next follow-up would be due on the 17th.
  await setDay('2026-03-20')
  agrees('The 20th is perfect')
  await sync()
  expect(await summary(ann.id)).not.toHaveProperty('agreedStep')
  await writes(ann.id, 'Until then!')
  expect(await summary(ann.id)).toMatchObject({ dueDate: '2026-03-20', agreedStep: 'Call' })
  await setDay('2026-03-12')
  agrees('Thursday is fine')
  await sync()
  agrees('At ten')
  await sync()
  expect(await summary(ann.id)).toMatchObject({ dueDate: '2026-03-10' })
  await writes(ann.id, 'Until Thursday!')
  expect(await summary(ann.id)).toMatchObject({ dueDate: '2026-03-12' })
  const yes = agrees('Or rather by phone?')
  comes(ADA, 'Gladly', { to: 'ann@club.example', answers: yes })
  await sync()
  expect(await summary(ann.id)).toMatchObject({ dueDate: '2026-03-12' })
  // Who comes back long before that day doesn't wait for it.
  await setDay('2026-06-01')
  agrees('We have the money now. What does it cost?')
  await sync()
  await writes(ann.id, '400 a month')
  expect(await summary(ann.id)).toMatchObject({ dueDate: '2026-03-24' })
  // Agreed in Gmail, and put down here before the mailbox was read.
  const call = agrees('Call me on the first of June')
  comes(ADA, 'Gladly', { to: 'ann@club.example', answers: call })
  await setDay('2026-06-01')
  await sync()
  expect(await summary(ann.id)).toMatchObject({ dueDate: '2026-06-01' })
})

it('follows up on a question that the founder answered in Gmail, though a day long after it was set before', async () => {
  const ann = await lead('Ann', 'ann@club.example')
  const document = { ...(await read(ann.id)), dueDate: '2026-06-01' }
  const expectedRevision = document.revision
  await at.founder.saveSalesRecord({ ...own, recordId: ann.id, expectedRevision, document })
  const asks = comes('ann@club.example', 'How much is a berth?', { answers: ann.letter })
  comes(ADA, '400 a month', { to: 'ann@club.example', answers: asks })
  await sync()
  expect(await summary(ann.id)).toMatchObject({ dueDate: '2026-03-17' })
})

it('takes the day of a follow-up for no agreed one after a letter with a forgotten file', async () => {
  const day = 24 * 3600
  const ann = await lead('Ann', 'ann@club.example')
  later(day)
  comes(ADA, 'I forgot the prices, here they are', { to: 'ann@club.example', answers: ann.letter })
  await sync()
  expect(await summary(ann.id)).toMatchObject({ dueDate: '2026-03-13' })
  later(day)
  comes('ann@club.example', 'Is there power?', { answers: ann.letter })
  await sync()
  await writes(ann.id, 'At every berth.')
  expect(await summary(ann.id)).toMatchObject({ dueDate: '2026-03-26' })
})

it('leaves no draft of an agent behind what the founder wrote from Gmail, and their own', async () => {
  const words = { subject: 'Berth 4', text: 'Shall we start in May?' }
  const ann = await lead('Ann', 'ann@club.example')
  const drafts = async (draft: object) => {
    const document = await read(ann.id)
    const waits = { id: 'd', kind: 'draft' as const, at: clock.now.toISOString(), ...words, ...draft }
    const activities = [...document.activities.filter(({ kind }) => kind !== 'draft'), waits]
    const changed = {
      recordId: ann.id,
      expectedRevision: document.revision,
      document: { ...document, activities },
    }
    await at.founder.saveSalesRecord({ ...own, ...changed })
    comes(ADA, words.text, { to: 'ann@club.example', answers: ann.letter })
    later()
    await sync()
    return (await summary(ann.id)).hasDraft
  }
  expect(await drafts({ proposed: words })).toBe(false)
  // What they only announced is still to be sent.
  const offer = { ...words, text: 'Berth 4 is 400 a month.' }
  expect(await drafts({ ...offer, proposed: offer })).toBe(false)
  const notes = (await read(ann.id)).activities.filter(({ kind }) => kind === 'note')
  expect(notes).toMatchObject([{ text: expect.stringContaining(offer.text) }])
  expect(await drafts({ proposed: words, text: 'Shall we start in June?' })).toBe(true)
  // Sent from Gmail, as with a file.
  expect(await drafts({})).toBe(false)
})

/** A lead to whom Sales never wrote: their letters are customers' cases. */
async function inquirer() {
  const cy = 'cy@club.example'
  const document = { ...emptySalesLead(clock.now.toISOString()), title: 'Cy', email: cy }
  const { id } = await at.founder.saveSalesRecord({ ...own, document })
  await at.founder.configureCxConnection({ ...own, configuration: { source: 'gmail', paused: false } })
  const hears = async () => {
    await at.founder.syncCxConnection({ ...own, connectionId })
    await readAllReplies(at.services)
    return summary(id)
  }
  return { cy, id, hears }
}

it('offers no first message to who wrote first and was answered in a case, and leaves their next letter there', async () => {
  const { cy, id, hears } = await inquirer()
  const asked = comes(cy, 'What is a berth with power?')
  expect(await hears()).toMatchObject({ stageId: 'found', lastReply: null })
  const answer = comes(ADA, '40 a night', { to: cy, answers: asked })
  const answered = { stageId: 'replied', dueDate: '2026-03-13', unansweredReply: false, touches: 1 }
  expect(await hears()).toMatchObject({ ...answered, lastReply: 'What is a berth with power?' })
  const waiting = async () => (await at.founder.listCases({ ...own, filter: 'needs_me' })).total
  const next = comes(cy, 'And the showers?', { answers: answer })
  expect(await hears()).toMatchObject(answered)
  expect(await waiting()).toBe(1)
  // An offer is no part of the case, and Sales alone hears who takes it.
  comes(ADA, 'Are free', { to: cy, answers: next })
  await hears()
  const offer = await writes(id, 'Stay for the summer!')
  expect(await summary(id)).toMatchObject({ dueDate: '2026-03-13' })
  comes(cy, 'How much for a summer?', { answers: offer })
  expect(await hears()).toMatchObject({ unansweredReply: true, lastReply: 'How much for a summer?' })
  expect(await waiting()).toBe(0)
})

it('asks for no follow-up to who answered in a case, and shows what they said last', async () => {
  const { cy, hears } = await inquirer()
  const answer = comes(ADA, '40 a night', { to: cy, answers: comes(cy, 'What is a berth?') })
  await hears()
  const order = comes(cy, 'We take one', { answers: answer })
  expect(await hears()).toMatchObject({ dueDate: '2026-03-13', unansweredReply: false })
  later(3 * 24 * 3600)
  const waits = { dueDate: '2026-03-13', unansweredReply: true, lastReply: 'We take one' }
  expect(await hears()).toMatchObject(waits)
  expect(await hears()).toMatchObject(waits)
  comes(ADA, 'Welcome!', { to: cy, answers: order })
  expect(await hears()).toMatchObject({ dueDate: '2026-03-16', unansweredReply: false })
})

it('reminds of a call that is due, and keeps the offer drafted, where the lead was answered something else in a case', async () => {
  const cy = 'cy@club.example'
  const offer = { subject: 'Summer', text: 'Stay for the summer!' }
  const draft = { id: 'd', kind: 'draft' as const, at: clock.now.toISOString(), ...offer, proposed: offer }
  const lead = { ...emptySalesLead(clock.now.toISOString()), title: 'Cy', email: cy, stageId: 'replied' }
  const start = { ...lead, activities: [draft] }
  const { id } = await at.founder.saveSalesRecord({ ...own, document: start })
  await at.founder.configureCxConnection({ ...own, configuration: { source: 'gmail', paused: false } })
  comes(ADA, 'Behind the café', { to: cy, answers: comes(cy, 'Where are the showers?') })
  await at.founder.syncCxConnection({ ...own, connectionId })
  await readAllReplies(at.services)
  const { dueDate } = start
  expect(await summary(id)).toMatchObject({ dueDate, hasDraft: true, lastReply: 'Where are the showers?' })
})

it('reminds of a missed call where the lead asked something else since, and was answered in a case', async () => {
  const { cy, id, hears } = await inquirer()
  const answer = comes(ADA, '40 a night', { to: cy, answers: comes(cy, 'What is a berth?') })
  await hears()
  const known = await read(id)
  const expectedRevision = known.revision
  await at.founder.saveSalesRecord({
    ...own,
    recordId: id,
    expectedRevision,
    document: { ...known, dueDate: '2026-03-11' },
  })
  later(2 * 24 * 3600)
  const asked = comes(cy, 'Where are the showers?', { answers: answer })
  await hears()
  comes(ADA, 'Behind the café', { to: cy, answers: asked })
  expect(await hears()).toMatchObject({ dueDate: '2026-03-11', unansweredReply: false })
})

it('gives no lead a day again that the founder had cleared, once they are answered in a case', async () => {
  const { cy, id, hears } = await inquirer()
  const answer = comes(ADA, '40 a night', { to: cy, answers: comes(cy, 'What is a berth?') })
  await hears()
  const known = await read(id)
  const document = { ...known, dueDate: null }
  await at.founder.saveSalesRecord({ ...own, recordId: id, expectedRevision: known.revision, document })
  comes(ADA, 'Behind the café', { to: cy, answers: comes(cy, 'And the showers?', { answers: answer }) })
  expect(await hears()).toMatchObject({ dueDate: null, lastReply: 'And the showers?' })
})

it('answers in the lead’s thread and under its subject where the founder typed none', async () => {
  const ann = await lead('Ann', 'ann@club.example')
  const yes = comes('ann@club.example', 'How much?', { answers: ann.letter, subject: 'Prices' })
  await sync()
  const { threadSubject } = await at.founder.getSalesRecord({ ...own, recordId: ann.id })
  expect(threadSubject).toBe('Re: Prices')
  await writes(ann.id, '400 a month', '')
  expect(mailbox.sent.at(-1)).toMatchObject({ subject: 'Re: Prices', answers: yes.head['message-id'] })
  expect((await read(ann.id)).activities.at(-1)).toMatchObject({ kind: 'sent', subject: 'Re: Prices' })
})

it('counts the next follow-up from an answer that it finds together with the reply', async () => {
  const ann = await lead('Ann', 'ann@club.example')
  expect(await summary(ann.id)).toMatchObject({ dueDate: '2026-03-13' })
  const yes = comes('ann@club.example', 'Yes?', { answers: ann.letter })
  comes(ADA, 'Tuesday at ten', { to: 'ann@club.example', answers: yes })
  later(10 * 24 * 3600)
  await sync()
  expect(await summary(ann.id)).toMatchObject({
    stageId: 'replied',
    unansweredReply: false,
    dueDate: '2026-03-17',
  })
})

it('takes no earlier letter for the answer to a reply that was known before it', async () => {
  const ann = await lead('Ann', 'ann@club.example')
  comes(ADA, 'Did you get this?', { to: 'ann@club.example' })
  const yes = comes('ann@club.example', 'Yes?', { answers: ann.letter })
  const { revision, activities, ...document } = await read(ann.id)
  const reply = { id: 'r', kind: 'reply' as const, text: 'Yes?', at: yes.at.toISOString() }
  const known = [...activities, { ...reply, messageId: yes.head['message-id'] }]
  await at.founder.saveSalesRecord({
    ...own,
    recordId: ann.id,
    expectedRevision: revision,
    document: { ...document, revision, activities: known },
  })
  await sync()
  expect(await heard(ann.id)).toEqual(['sent: Did you get this?', 'reply: Yes?'])
  expect(await summary(ann.id)).toMatchObject({ unansweredReply: true, touches: 2 })
})

it('gives each answer to the lead who wrote it', async () => {
  const office = 'office@club.example'
  const ann = await lead('Ann', office)
  const bob = await lead('Bob', office)
  const cy = await lead('Cy', 'cy@yard.example')
  const dan = await lead('Dan', 'dan@yard.example')
  comes(office, 'Ann here: yes', { answers: ann.letter })
  // Gmail puts letters of one subject together.
  dan.letter.thread = cy.letter.thread
  comes('dan@yard.example', 'Dan here', { answers: dan.letter })
  const supplier = comes(ADA, 'What does a pier cost?', { to: 'sven@piers.example', answers: cy.letter })
  comes('sven@piers.example', 'Nine thousand', { answers: supplier })
  await sync(bob.id)
  await sync()
  expect(await Promise.all([ann, bob, cy, dan].map(({ id }) => heard(id)))).toEqual([
    ['reply: Ann here: yes'],
    [],
    [],
    ['reply: Dan here'],
  ])
})

it('writes on to the address that a lead answers from, unless the founder typed another', async () => {
  const ann = await lead('Ann', 'ann@club.example')
  const home = comes('ann@home.example', 'Use this one', { answers: ann.letter })
  comes(ADA, 'I will', { to: 'ann@home.example', answers: home })
  await sync()
  expect(await heard(ann.id)).toEqual(['reply: Use this one', 'sent: I will'])
  await writes(ann.id, 'Tuesday?')
  expect(mailbox.sent.at(-1)).toMatchObject({ to: ['ann@home.example'] })
  expect((await read(ann.id)).activities.map(({ text }) => text)).toContain(
    'Answered from ann@home.example. Messages go there now, and no longer to ann@club.example.',
  )
  const bo = await lead('Bo', 'bo@club.example')
  const { revision, ...document } = await read(bo.id)
  const typed = { ...document, revision, email: 'bo@new.example' }
  await at.founder.saveSalesRecord({ ...own, recordId: bo.id, expectedRevision: revision, document: typed })
  comes('bo@home.example', 'Yes', { answers: bo.letter })
  await sync()
  expect(await heard(bo.id)).toEqual(['reply: Yes'])
  expect((await read(bo.id)).email).toBe('bo@new.example')
})

it('hears somebody else who answers for a lead, and goes on writing to the lead', async () => {
  const ann = await lead('Ann', 'ann@club.example')
  const copied = comes(ADA, 'With you both', {
    to: 'ann@club.example, eve@club.example',
    answers: ann.letter,
  })
  const eve = comes('eve@club.example', 'Ann is ill. Tuesday?', { answers: copied })
  comes(ADA, 'Tuesday, Eve', { to: 'eve@club.example', answers: eve })
  await sync()
  expect(await heard(ann.id)).toEqual([
    'sent: With you both',
    'reply: Ann is ill. Tuesday?',
    'sent: Tuesday, Eve',
  ])
  expect(await read(ann.id)).toMatchObject({ email: 'ann@club.example' })
})

it('writes to a colleague who answers for a lead only until the lead writes again', async () => {
  const ann = await lead('Ann', 'ann@club.example')
  const eve = comes('eve@club.example', 'Ann is ill. Tuesday?', { answers: ann.letter })
  await sync()
  expect(await read(ann.id)).toMatchObject({ email: 'eve@club.example' })
  const back = comes('ann@club.example', 'I am back', { answers: eve })
  await sync()
  expect(await read(ann.id)).toMatchObject({ email: 'ann@club.example' })
  comes('eve@club.example', 'Good luck!', { answers: back })
  await sync()
  expect(await read(ann.id)).toMatchObject({ email: 'ann@club.example' })
  const { revision, ...document } = await read(ann.id)
  const typed = { ...document, revision, email: 'eve@club.example' }
  await at.founder.saveSalesRecord({ ...own, recordId: ann.id, expectedRevision: revision, document: typed })
  comes('ann@club.example', 'Eve does this now', { answers: back })
  await sync()
  expect(await read(ann.id)).toMatchObject({ email: 'eve@club.example' })
  expect(await heard(ann.id)).toHaveLength(4)
})

it('writes to whichever of two addresses a lead used last, as often as they change', async () => {
  const ann = await lead('Ann', 'ann@club.example')
  let latest = ann.letter
  for (const from of ['ann@home.example', 'ann@club.example', 'ann@home.example', 'ann@club.example']) {
    comes(from, `From ${from}`, { answers: latest })
    await sync()
    latest = await writes(ann.id, `To ${from}`)
    expect(mailbox.sent.at(-1)).toMatchObject({ to: [from] })
  }
})

it('names no letter of the former contact to a new one', async () => {
  const ann = await lead('Ann', 'ann@club.example')
  const yes = comes('ann@club.example', 'Ask Bob', { answers: ann.letter })
  await sync()
  await writes(ann.id, 'Thanks')
  expect(mailbox.sent.at(-1)).toMatchObject({ answers: yes.head['message-id'] })
  const { revision, ...document } = await read(ann.id)
  const bobs = { ...document, revision, email: 'bob@club.example' }
  await at.founder.saveSalesRecord({ ...own, recordId: ann.id, expectedRevision: revision, document: bobs })
  const first = await writes(ann.id, 'Hi Bob')
  expect(mailbox.sent.at(-1)).toMatchObject({ to: ['bob@club.example'], answers: undefined })
  await writes(ann.id, 'Did you get this?')
  expect(mailbox.sent.at(-1)).toMatchObject({ answers: first.head['message-id'] })
})

it('hears a founder who tries it out with their own address, and reads no other letter for it', async () => {
  const ada = await lead('Ada', ADA)
  comes(ADA, 'It works', { answers: ada.letter })
  comes('per@example.com', 'Somebody else’s')
  mailbox.commands.length = 0
  await sync()
  expect(await heard(ada.id)).toEqual(['reply: It works'])
  expect(mailbox.commands.filter(one => /FETCH \S*3/.test(one))).toEqual([])
})

it('asks for many leads at once, and keeps what it read beside a letter that fails', async () => {
  const leads: Awaited<ReturnType<typeof lead>>[] = []
  for (let at = 0; at < 12; at++) leads.push(await lead(`Lead ${at}`, `lead${at}@club.example`))
  for (const [at, { letter }] of leads.entries())
    if (at < 3) comes(`lead${at}@club.example`, `Yes ${at}`, { answers: letter })
  mailbox.commands.length = 0
  // Leads are looked at from the newest on.
  mailbox.faults.push({ on: /FETCH .*BODY.PEEK\[TEXT\]/, says: () => ['TAG NO Temporary System Error'] })
  await expect(sync()).rejects.toThrow('Gmail could not be read')
  expect(await Promise.all(leads.slice(0, 3).map(({ id }) => heard(id)))).toEqual([
    ['reply: Yes 0'],
    ['reply: Yes 1'],
    [],
  ])
  expect(mailbox.commands.filter(one => /SEARCH|FETCH/.test(one)).length).toBeLessThan(leads.length)
  await sync()
  expect(await heard(leads[2]!.id)).toEqual(['reply: Yes 2'])
})

it('says once that a letter did not arrive, and has the founder look at the lead today', async () => {
  const ann = await lead('Ann', 'ann@club.example')
  const bounces = (answers: typeof ann.letter, outcome: 'Delay' | 'Failure') =>
    comes('mailer-daemon@googlemail.com', '', {
      answers,
      thread: answers.thread,
      subject: `Delivery Status Notification (${outcome})`,
      source: [
        'Content-Type: multipart/report; report-type=delivery-status; boundary=next',
        '',
        '--next',
        'Content-Type: text/plain',
        '',
        `${outcome}:`,
        `no ${answers.head.to} here`,
        '--next--',
      ].join('\r\n'),
    })
  const notes = async () => (await read(ann.id)).activities.filter(({ kind }) => kind === 'note')
  bounces(ann.letter, 'Delay')
  await sync()
  expect(await notes()).toEqual([])
  bounces(ann.letter, 'Failure')
  await sync()
  await sync()
  const text =
    'The letter to ann@club.example did not arrive. The mail server says: Failure: no ann@club.example here'
  expect(await notes()).toMatchObject([{ text }])
  expect(await summary(ann.id)).toMatchObject({
    stageId: 'contacted',
    dueDate: '2026-03-10',
    unansweredReply: false,
  })
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Sell' })
  const told = async () =>
    ((await at.agent.reports(sessionId, calls('read_sales', {})))[0] as { leads: unknown[] }).leads
  expect(await told()).toMatchObject([{ notDelivered: text }])
  // A receipt from a help desk answers nothing either, and the next letter goes on from ours.
  const next = await writes(ann.id, 'Did you get this?')
  expect(mailbox.sent.at(-1)).toMatchObject({ answers: ann.letter.head['message-id'] })
  comes('ann@club.example', 'We got your letter', { answers: next, head: ['Auto-Submitted: auto-generated'] })
  await sync()
  expect(await heard(ann.id)).toEqual(['sent: Did you get this?'])
  expect(await told()).not.toMatchObject([{ notDelivered: text }])
})

it('leaves the due date of a lead who was written to again since a letter did not arrive', async () => {
  const ann = await lead('Ann', 'an@club.example')
  comes('mailer-daemon@googlemail.com', 'Address not found', { answers: ann.letter })
  const { revision, ...document } = await read(ann.id)
  const typed = { ...document, revision, email: 'ann@club.example' }
  await at.founder.saveSalesRecord({ ...own, recordId: ann.id, expectedRevision: revision, document: typed })
  await writes(ann.id, 'Hi again')
  const { dueDate } = await summary(ann.id)
  await sync()
  expect((await read(ann.id)).activities.at(-1)).toMatchObject({ kind: 'note' })
  expect(await summary(ann.id)).toMatchObject({ dueDate })
})

it.each(['2026-03-16', '2026-03-17'])(
  'keeps an agreed Monday though the computer slept until %s',
  async woke => {
    const ann = await lead('Ann', 'ann@club.example')
    const document = { ...(await read(ann.id)), dueDate: '2026-03-16' }
    await at.founder.saveSalesRecord({
      ...own,
      recordId: ann.id,
      expectedRevision: document.revision,
      document,
    })
    clock.now = new Date('2026-03-13T16:00:00Z')
    const asks = comes('ann@club.example', 'Ten on Monday?', { answers: ann.letter })
    clock.now = new Date('2026-03-14T10:00:00Z')
    comes(ADA, 'Yes!', { to: 'ann@club.example', answers: asks })
    clock.now = new Date(`${woke}T08:00:00Z`)
    await sync()
    expect(await summary(ann.id)).toMatchObject({ dueDate: '2026-03-16' })
  },
)
