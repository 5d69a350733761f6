// Whoever was written to by Sales and answers there is the founder's lead; once nobody pursues them, they are heard here.
import { emptySalesLead, type SalesMove } from '@quorvane/operating-contracts'
import { expect, it } from 'vitest'
import type { ConversationRow } from '../conversations/conversation.ts'
import { calls } from '../sample/sample-agent.ts'
import { supportByMail } from '../testing/mailbox/support-by-mail.ts'
import { caseSituation } from './case-situation.ts'

const { own, clock, made, listed, findCase, answer, use, sync, comes } = supportByMail()

/** In Gmail's thread of that name; without one, in a thread of their own. */
async function lead(email: string, thread?: string) {
  const { founder } = made.at
  const at = clock.now.toISOString()
  const draft = { id: 'd', kind: 'draft' as const, subject: 'Berths', text: 'A berth for you?', at }
  const document = { ...emptySalesLead(at), title: email, email, activities: [draft] }
  const { id: recordId } = await founder.saveSalesRecord({ ...own, document })
  await founder.sendSalesDraftEmail({ ...own, recordId, activityId: 'd', expectedRevision: 1 })
  const letter = made.mailbox.letters.at(-1)!
  if (thread) letter.thread = thread
  return {
    recordId,
    letter,
    says: (text: string, from = email) =>
      comes(thread, from, text, { answers: letter, subject: 'Re: Berths' }),
    async moves(event: SalesMove) {
      clock.now = new Date(clock.now.getTime() + 1000)
      const { record } = await founder.getSalesRecord({ ...own, recordId })
      await founder.moveSalesLead({ ...own, recordId, expectedRevision: record.document.revision, event })
    },
  }
}
const waiting = async () => (await listed('needs_me')).map(({ customerRef }) => customerRef)

it('calls the founder when a customer who was won writes in the thread of the offer', async () => {
  await use()
  const ann = await lead('ann@club.example')
  ann.says('Yes, please!')
  await sync()
  // Under another subject it stands in a thread of its own.
  comes('another', 'ann@club.example', 'On Friday?', { answers: ann.letter, subject: 'When?' })
  await sync()
  expect(await listed()).toEqual([])
  await ann.moves({ type: 'move', stageId: 'won' })
  await sync()
  expect(await listed()).toEqual([])
  ann.says('You charged us twice!')
  await sync()
  expect(await waiting()).toEqual(['ann@club.example'])
  await (await answer('The second one is on its way back.')).approve()
  expect(made.mailbox.sent.at(-1)).toMatchObject({ to: ['ann@club.example'] })
  expect(await waiting()).toEqual([])
})

it('tells the support agent where the offer stands that a won customer asks about in a thread of their own', async () => {
  await use()
  const ann = await lead('ann@club.example')
  await ann.moves({ type: 'move', stageId: 'won' })
  comes(undefined, 'ann@club.example', 'When will it be ready?', { subject: 'Our berth' })
  await sync()
  const { id: caseId } = await findCase('ann@club.example')
  await made.at.founder.investigateCase({ ...own, caseId })
  const { store } = made.at.services
  const talk = store.get<ConversationRow>('SELECT * FROM conversations ORDER BY rowid DESC')!
  expect(caseSituation(store, talk)?.text).toContain(`as the lead ${ann.recordId}`)
})

it('has the support agent ask once whether a stranger who inquires should be a lead, where there are leads', async () => {
  await use()
  const { store } = made.at.services
  async function looksAt(customer: string) {
    comes(undefined, customer, 'What does a berth cost?', { subject: customer })
    await sync()
    const { id: caseId } = await findCase(customer)
    await made.at.founder.investigateCase({ ...own, caseId })
    const talk = store.get<ConversationRow>('SELECT * FROM conversations ORDER BY rowid DESC')!
    const isTold = () => caseSituation(store, talk)!.text.includes('save_lead')
    return { talk, isTold }
  }
  const first = await looksAt('cy@club.example')
  expect(first.isTold()).toBe(false)
  await lead('ann@club.example')
  const { talk, isTold } = await looksAt('bo@club.example')
  expect(isTold()).toBe(true)
  await made.at.agent.reports(
    talk.id,
    calls('report_case', {
      summary: 'Asks for a price. Should they be a lead, too?',
      nextStep: 'Answer.',
      disposition: 'needs_reply',
      verification: { status: 'verified' },
    }),
  )
  expect(isTold()).toBe(false)
})

it('tells the sales agent what was written with a lead who inquired before Sales wrote to them', async () => {
  await use()
  comes('inquiry', 'cy@club.example', 'What is a berth with power?', { subject: 'Berths' })
  await sync()
  await (await answer('€40 a night.')).approve()
  const document = { ...emptySalesLead(clock.now.toISOString()), title: 'Cy', email: 'cy@club.example' }
  const { id: recordId } = await made.at.founder.saveSalesRecord({ ...own, document })
  const { sessionId } = await made.at.founder.startMission({ ...own, objective: 'Sell' })
  const read = (input: Record<string, unknown>) =>
    made.at.agent.reports(sessionId, calls('read_sales', input))
  const last = { author: 'support', content: '€40 a night.' }
  expect(await read({ recordId })).toMatchObject([
    { lettersBeforeSales: [{ author: 'customer', content: 'What is a berth with power?' }, last] },
  ])
  expect(await read({})).toMatchObject([{ leads: [{ lastLetterBeforeSales: last }] }])
  // A list of many leads has to arrive at once.
  comes('more', 'cy@club.example', 'And the showers? '.repeat(1000), { subject: 'Showers' })
  await sync()
  expect(JSON.stringify(await read({})).length).toBeLessThan(5000)
  // Sales' own letters stand in the case of who was won, too.
  clock.now = new Date(clock.now.getTime() + 700)
  const dee = await lead('dee@club.example')
  await dee.moves({ type: 'move', stageId: 'won' })
  dee.says('When?')
  await sync()
  expect((await findCase('dee@club.example')).messages).toHaveLength(2)
  expect((await read({ recordId: dee.recordId }))[0]).not.toHaveProperty('lettersBeforeSales')
})

it('tells the sales agent which answer lies ready in a case of the lead, until it is sent', async () => {
  await use()
  comes('inquiry', 'cy@club.example', 'Yes, please! Where do I pay?', { subject: 'Berths' })
  await sync()
  const document = { ...emptySalesLead(clock.now.toISOString()), title: 'Cy', email: 'cy@club.example' }
  const { id: recordId } = await made.at.founder.saveSalesRecord({ ...own, document })
  const { sessionId } = await made.at.founder.startMission({ ...own, objective: 'Sell' })
  const read = async () => [
    (await made.at.agent.reports(sessionId, calls('read_sales', { recordId })))[0],
    ...((await made.at.agent.reports(sessionId, calls('read_sales', {})))[0] as { leads: unknown[] }).leads,
  ]
  const ready = await answer('At the pier.')
  const told = { answersReadyUnderOperations: ['At the pier.'] }
  expect(await read()).toMatchObject([told, told])
  await ready.approve()
  for (const one of await read()) expect(one).not.toHaveProperty('answersReadyUnderOperations')
})

it('calls for none of those who had said no before the mailbox was first read, and for who comes back', async () => {
  const bob = await lead('bob@club.example')
  bob.says('No, thanks.')
  await bob.moves({ type: 'lost', lostReasonId: 'not_a_fit' })
  await use()
  await sync()
  expect(await listed()).toEqual([])
  bob.says('We need one after all!')
  await sync()
  expect(await waiting()).toEqual(['bob@club.example'])
})

it('hears of several people in one thread of offers only those whom nobody pursues any more', async () => {
  await use()
  const ann = await lead('ann@club.example', '1')
  const bob = await lead('bob@yard.example', '1')
  const cy = await lead('cy@pier.example', '1')
  ann.says('Yes, please!')
  bob.says('No, thanks.')
  await ann.moves({ type: 'move', stageId: 'won' })
  await bob.moves({ type: 'lost', lostReasonId: 'not_a_fit' })
  cy.says('How much is it?')
  await sync()
  expect(await listed()).toEqual([])
  bob.says('We need one after all!')
  ann.says('You charged us twice!')
  cy.says('And with power?')
  await sync()
  expect((await waiting()).sort()).toEqual(['ann@club.example', 'bob@yard.example'])
  expect((await findCase('bob@yard.example')).messages.map(({ content }) => content)).toEqual([
    'A berth for you?',
    'No, thanks.',
    'We need one after all!',
  ])
  await (await answer('Gladly.', 'bob@yard.example')).approve()
  expect(made.mailbox.sent.at(-1)).toMatchObject({ to: ['bob@yard.example'] })
})

it('answers the won customer who calls, not who once wrote for them, nor a supplier', async () => {
  await use()
  const ann = await lead('ann@club.example')
  ann.says('Ann is ill. Yes, please!', 'eve@club.example')
  await ann.moves({ type: 'move', stageId: 'won' })
  const asked = ann.says('You charged us twice!')
  const passedOn = comes(undefined, 'ada@harbour.example', 'Did we?', {
    answers: asked,
    to: 'per@bank.example',
  })
  comes(undefined, 'per@bank.example', 'You did.', { answers: passedOn })
  ann.says('Do look!', 'eve@club.example')
  await sync()
  expect(await waiting()).toEqual(['ann@club.example'])
  ann.says('She is right.', 'eve@club.example')
  await sync()
  expect(await waiting()).toEqual(['ann@club.example'])
})

it('lets a won customer wait on once who answered for a supplier was thanked, but not once a colleague was answered', async () => {
  await use()
  const club = await lead('office@club.example', '1')
  await club.moves({ type: 'move', stageId: 'won' })
  const writes = (to: string, answers: typeof club.letter) =>
    comes('1', 'ada@harbour.example', 'Thanks!', { to, answers })
  const asked = club.says('Is it free?', 'ann@club.example')
  await sync()
  const passedOn = writes('office@supplier.example', asked)
  writes('per@supplier.example', comes('1', 'per@supplier.example', 'It is.', { answers: passedOn }))
  await sync()
  expect(await waiting()).toEqual(['ann@club.example'])
  writes('eve@club.example', club.says('Is it?', 'eve@club.example'))
  await sync()
  expect(await waiting()).toEqual([])
})

it('leaves a lead who is pursued again to Sales, once their case is closed', async () => {
  await use()
  const bob = await lead('bob@club.example')
  await bob.moves({ type: 'lost', lostReasonId: 'no_response' })
  bob.says('We need one after all!')
  await sync()
  await bob.moves({ type: 'reopen' })
  await (await answer('It is free.')).approve()
  bob.says('Then we take it!')
  await sync()
  const { id: caseId, messages } = await findCase('bob@club.example')
  expect(messages.at(-1)).toMatchObject({ content: 'Then we take it!' })
  await made.at.founder.resolveCase({ ...own, caseId })
  bob.says('How much is it?')
  await sync()
  expect(await waiting()).toEqual([])
  await bob.moves({ type: 'lost', lostReasonId: 'no_response' })
  bob.says('Hello?')
  await sync()
  expect(await waiting()).toEqual(['bob@club.example'])
})

it.each([
  ['a colleague', 'ann@club.example', 'eve@club.example'],
  ['their own address, written otherwise', 'annberg@gmail.com', 'ann.berg@gmail.com'],
])('hears whoever answers a lead’s letter where Sales doesn’t look: %s', async (_, email, from) => {
  await use()
  const { letter } = await lead(email)
  await sync()
  comes('another', from, 'On Friday?', { answers: letter, subject: 'When?' })
  await sync()
  expect(await waiting()).toEqual([from])
})
