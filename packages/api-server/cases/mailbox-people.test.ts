// Several people, threads that Gmail joins or parts, and letters that are deleted: each person's words stand in the
// customer's own case, and the answer goes to who asked.
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { beginDueRuns } from '../automations/begin-due-runs.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import { supportByMail } from '../testing/mailbox/support-by-mail.ts'
import { caseSituation } from './case-situation.ts'

const { own, clock, made, listed, findCase, answer, use, sync, comes } = supportByMail()

const ann = 'Ann <ann@example.com>'
const ada = 'ada@harbour.example'
const form = { to: ada, subject: 'New message from your website' }
/** Answers what went out elsewhere. */
const confirmed = { head: ['In-Reply-To: <confirmed@shop.example>'] }
const saidTo = async (customer: string) =>
  (await findCase(customer)).messages.map(({ author, writer, content }) => [writer ?? author, content])
const waiting = async () => (await listed('needs_me')).map(({ customerRef }) => customerRef)

it('calls customers by the name in their letters, which is never another’s address nor a form’s', async () => {
  await use()
  comes('1', 'Margarete Ohlsen <mo1958@example.com>', 'Where is my parcel?')
  comes('2', '"mo1958@example.com" <eve@stranger.example>', 'Send it here.')
  comes('3', `Harbour <${ada}>`, 'A berth?', { ...form, head: ['Reply-To: bob@example.com'] })
  comes('4', 'Forms <forms@host.example>', 'A crane?', { ...form, head: ['Reply-To: kim@example.com'] })
  await sync()
  const called = (await listed()).map(({ customerRef, latestMessage }) => [
    customerRef,
    latestMessage!.writer,
  ])
  expect(Object.fromEntries(called)).toEqual({
    'mo1958@example.com': 'Margarete Ohlsen',
    'eve@stranger.example': 'eve@stranger.example',
    'bob@example.com': 'bob@example.com',
    'kim@example.com': 'kim@example.com',
  })
  const { founder, services } = made.at
  const { items } = await founder.listCases({ ...own, filter: 'open', search: 'ohlsen' })
  expect(items).toMatchObject([{ customerRef: 'mo1958@example.com' }])
  await founder.investigateCase({ ...own, caseId: items[0]!.id })
  const talk = services.store.get<ConversationRow>('SELECT * FROM conversations ORDER BY rowid DESC')!
  expect(caseSituation(services.store, talk)!.text).toContain('"customerName":"Margarete Ohlsen"')
})

it('makes no case of what the founder labels so in Gmail, and hears whom that names, and who had a case before', async () => {
  await use()
  const asked = comes('1', ann, 'Is a berth free?')
  const notice = comes('2', ada, 'Order #4140', { ...form, head: ['Reply-To: bob@example.com'] })
  notice.labels.push('NO case')
  await sync()
  expect(await waiting()).toEqual(['ann@example.com'])
  // A filter for orders also finds their answers.
  comes('2', 'bob@example.com', 'Cancel it!', confirmed).labels.push('No case')
  await sync()
  expect(await saidTo('bob@example.com')).toEqual([['customer', 'Cancel it!']])
  asked.labels.push('No case')
  await (await answer('From Monday.', 'ann@example.com')).approve()
  expect(made.mailbox.sent).toMatchObject([{ to: ['ann@example.com'], answers: asked.head['message-id'] }])
  comes('1', ann, 'Or two?', { answers: asked }).labels.push('No case')
  await sync()
  expect(await saidTo('ann@example.com')).toContainEqual(['customer', 'Or two?'])
})

it('hears whom the founder answers on such a notice, apart from others in its thread', async () => {
  await use()
  const notice = comes('1', ada, 'Ann: an order', { ...form, head: ['Reply-To: ann@example.com'] })
  notice.labels.push('No case')
  comes('1', ada, 'Bob: a crane?', { ...form, head: ['Reply-To: bob@example.com'] })
  const answered = comes('1', ada, 'Is a green one all right?', { to: ann, answers: notice })
  comes('1', ann, 'If it comes on Friday?', { answers: answered })
  await sync()
  expect(await saidTo('ann@example.com')).toEqual([
    ['customer', 'Ann: an order'],
    ['support', 'Is a green one all right?'],
    ['customer', 'If it comes on Friday?'],
  ])
  expect(await saidTo('bob@example.com')).toEqual([['customer', 'Bob: a crane?']])
  expect(await (await answer('It does.', 'ann@example.com')).approve()).toMatchObject({ status: 'Executed' })
})

it('hears whom the founder writes to on such a notice also from another address, and no colleague', async () => {
  await use()
  for (const [to, from] of [
    ['ann@example.com', 'ann@work.example'],
    ['packer@example.com', 'packer@example.com'],
  ] as const) {
    const notice = comes(to, ada, 'An order', { ...form, head: ['Reply-To: ann@example.com'] })
    notice.labels.push('No case')
    const written = comes(to, ada, 'On Friday?', { to, answers: notice })
    comes(to, from, 'Yes.', { answers: written })
  }
  await sync()
  expect((await listed()).map(({ latestMessage }) => latestMessage!.writer)).toEqual(['ann@work.example'])
})

it('closes what the founder labels so later, unless they began to answer or somebody else wrote there', async () => {
  await use()
  const names = ['notice', 'answered', 'drafted', 'mixed', 'ann']
  const [notice, answered, drafted, mixed] = names.map(name =>
    comes(name, `${name}@example.com`, 'Order #4140'),
  )
  comes('mixed', 'mixed@example.com', 'Where is it?', { answers: mixed! })
  const answering = comes('answering', 'answering@example.com', 'Where is it?', confirmed)
  await sync()
  await (await answer('It left today.', 'answered@example.com')).approve()
  await answer('It leaves today.', 'drafted@example.com')
  for (const one of [notice, answered, drafted, mixed, answering]) one!.labels.push('No case')
  await sync()
  const closed = async () => (await listed('resolved')).map(({ customerRef }) => customerRef)
  expect(await closed()).toEqual(['notice@example.com'])
  comes('notice', 'notice@example.com', 'Cancel it!', { answers: notice! }).labels.push('No case')
  const { commands } = made.mailbox
  for (const _ of [1, 2]) {
    commands.length = 0
    await sync()
    expect(await closed()).toEqual([])
  }
  // What carries the label is not read again with each look.
  expect(commands.filter(command => command.includes('FETCH'))).toEqual([])
})

it('has the support agent look at who wrote before the notices, once the label has closed these', async () => {
  await use()
  comes('ann', ann, 'Where is it?')
  const notices = ['1', '2', '3', '4', '5'].map(name => comes(name, `${name}@example.com`, 'Order #4140'))
  await sync()
  expect((await findCase('ann@example.com')).investigation).toBeNull()
  for (const notice of notices) notice.labels.push('No case')
  await sync()
  expect((await findCase('ann@example.com')).investigation).not.toBeNull()
})

it.each([
  ['needs_work', { verification: { status: 'verified' }, reply: 'We are on it.' }, []],
  ['waiting', { verification: { status: 'needs_evidence' } }, []],
  ['ready_to_close', { verification: { status: 'verified' } }, ['ann@example.com']],
])(
  'closes what a filter for orders labels later only where the support agent answers nobody: %s',
  async (disposition, more, closed) => {
    await use()
    await sync()
    const asked = comes('1', ann, 'Where is it?', { subject: 'My order' })
    await sync()
    beginDueRuns(made.at.services.store)
    const executionId = (await findCase('ann@example.com')).investigation!.href!.split('/').at(-1)!
    await made.at.founder.claimRunnerWork({ executionId, deviceId: 'sample' })
    asked.labels.push('No case')
    // Nobody knows yet what it will find.
    await sync()
    const input = { summary: 'About an order.', nextStep: 'See to it.', disposition, ...more }
    await made.at.founder.callRunnerTool({ executionId, callId: randomUUID(), name: 'report_case', input })
    await sync()
    expect((await listed('resolved')).map(({ customerRef }) => customerRef)).toEqual(closed)
  },
)

it('answers who asked, and names everybody else in the thread', async () => {
  await use()
  const asked = comes('1', ann, 'Is a berth free?')
  const passedOn = comes('1', ada, 'Is one free?', { answers: asked, to: 'Per <per@supplier.example>' })
  await sync()
  // Nobody has told her anything yet.
  expect(await waiting()).toEqual(['ann@example.com'])
  comes('1', 'Per <per@supplier.example>', 'From Monday.', { answers: passedOn })
  comes('1', 'eve@stranger.example', 'Buy a boat!', { answers: asked })
  await sync()
  expect(await saidTo('ann@example.com')).toEqual([
    ['customer', 'Is a berth free?'],
    ['Support to per@supplier.example', 'Is one free?'],
    ['Per (per@supplier.example)', 'From Monday.'],
    ['eve@stranger.example', 'Buy a boat!'],
  ])
  await (await answer('From Monday, Ann.')).approve()
  expect(made.mailbox.sent).toMatchObject([
    { to: ['ann@example.com'], text: 'From Monday, Ann.', answers: asked.head['message-id'] },
  ])
  expect(await waiting()).toEqual([])
})

it('takes the founder’s draft for sent that went out from Gmail with a file, and offers the next answer', async () => {
  await use()
  const asked = comes('1', ann, 'Could you send me the prices?')
  await sync()
  const { id: caseId, work } = await findCase('ann@example.com')
  const { founder, services } = made.at
  const saves = (content: string, expectedWorkflowRevision: number) =>
    founder.updateCaseDraft({
      ...own,
      caseId,
      expectedWorkflowRevision,
      draft: { kind: 'send_reply', content },
    })
  const { workflowRevision } = await saves('Here they', work.revision)
  await saves('Here they are.', workflowRevision)
  const sent = comes('1', ada, 'Hi Ann,\nhere you go. Here they\nare.', { to: ann, answers: asked })
  await sync()
  expect((await findCase('ann@example.com')).work).toMatchObject({ pendingDraftEventId: null })
  comes('1', ann, 'Thanks! When do you open?', { answers: sent })
  await sync()
  beginDueRuns(services.store)
  const executionId = (await findCase('ann@example.com')).investigation!.href!.split('/').at(-1)!
  await founder.claimRunnerWork({ executionId, deviceId: 'sample' })
  const found = { summary: 'Asks for the hours.', nextStep: 'Answer.', disposition: 'needs_reply' }
  const founderQuestions = ['On Sundays, too?']
  const input = { ...found, verification: { status: 'verified' }, reply: 'At nine.', founderQuestions }
  const call = { executionId, callId: randomUUID(), name: 'report_case', input }
  expect((await founder.callRunnerTool(call)).answer).toMatchObject({ replyOffered: true })
  const told = async () => (await findCase('ann@example.com')).triage!.groups![0]
  expect(await told()).toMatchObject({ summary: 'Asks for the hours. Next: Answer.', founderQuestions })
  clock.now = new Date(clock.now.getTime() + 60_000)
  await (await answer('At nine.', 'ann@example.com')).approve()
  expect(await told()).toMatchObject({ summary: 'Asks for the hours.', founderQuestions: [] })
})

it('tells the support agent that a colleague of the customer doesn’t get its answer', async () => {
  await use()
  const asked = comes('1', ann, 'Is a berth free?')
  await sync()
  const { id: caseId } = await findCase('ann@example.com')
  await made.at.founder.investigateCase({ ...own, caseId })
  const { store } = made.at.services
  const talk = store.get<ConversationRow>('SELECT * FROM conversations ORDER BY rowid DESC')!
  const told = () => caseSituation(store, talk)!.text
  expect(told()).not.toContain('alone')
  comes('1', 'Tess <tess@example.com>', 'May I have a key, too?', { answers: asked })
  await sync()
  expect(told()).toContain('goes to ann@example.com alone')
})

it('goes on waiting for the customer’s answer after the founder deleted what they had asked a supplier', async () => {
  await use()
  const asked = comes('1', ann, 'Is a berth free?')
  const per = 'Per <per@supplier.example>'
  const passedOn = comes('1', ada, 'Is one free?', { answers: asked, to: per })
  const found = comes('1', per, 'Which month?', { answers: passedOn })
  await sync()
  made.mailbox.deletes(passedOn)
  comes('1', ada, 'In May.', { answers: found, to: per })
  await sync()
  expect(await waiting()).toEqual(['ann@example.com'])
  expect((await saidTo('ann@example.com')).at(-1)).toEqual(['Support to per@supplier.example', 'In May.'])
})

it('goes on waiting for the customer’s answer once who answered for a supplier was thanked', async () => {
  await use()
  const asked = comes('1', ann, 'Is a berth free?')
  const passedOn = comes('1', ada, 'Is one free?', { answers: asked, to: 'office@supplier.example' })
  const found = comes('1', 'Per <per@supplier.example>', 'From Monday.', { answers: passedOn })
  await sync()
  comes('1', ada, 'Thanks!', { answers: found, to: 'per@supplier.example' })
  await sync()
  expect(await waiting()).toEqual(['ann@example.com'])
})

it('keeps two customers apart whose forms Gmail puts into one thread', async () => {
  await use()
  // Many forms send by the founder's own mailbox.
  comes('1', ada, 'Ann: a berth?', { ...form, head: ['Reply-To: ann@example.com'] })
  const bobs = comes('1', ada, 'Bob: a crane?', { ...form, head: ['Reply-To: bob@example.com'] })
  await sync()
  await (await answer('No crane.', 'bob@example.com')).approve()
  expect(made.mailbox.sent).toMatchObject([{ to: ['bob@example.com'], answers: bobs.head['message-id'] }])
  comes('1', 'bob@example.com', 'A pity.', { answers: made.mailbox.letters.at(-1)! })
  comes('1', ada, 'Ann: still there?', { ...form, head: ['Reply-To: ann@example.com'] })
  await sync()
  expect(await saidTo('ann@example.com')).toEqual([
    ['customer', 'Ann: a berth?'],
    ['customer', 'Ann: still there?'],
  ])
  expect(await saidTo('bob@example.com')).toEqual([
    ['customer', 'Bob: a crane?'],
    ['support', 'No crane.'],
    ['customer', 'A pity.'],
  ])
})

it('keeps two customers apart who answer an announcement that went out from another mailbox', async () => {
  await use()
  const head = ['In-Reply-To: <announced@news.example>', 'References: <announced@news.example>']
  const subject = 'Re: New berths'
  comes('1', ann, 'How long are they?', { head, subject })
  comes('1', 'bob@example.com', 'How deep?', { head, subject })
  await sync()
  expect(await saidTo('ann@example.com')).toEqual([['customer', 'How long are they?']])
  await (await answer('Two metres.', 'bob@example.com')).approve()
  expect(made.mailbox.sent).toMatchObject([{ to: ['bob@example.com'], text: 'Two metres.' }])
})

it('calls for nobody who filled in a form long ago, though Gmail keeps all forms together', async () => {
  await use()
  const months = [1, 2, 3, 4].map(month => new Date(clock.now.getTime() - month * 31 * 86_400_000))
  for (const [month, at] of months.entries())
    comes('1', ada, 'A berth?', { ...form, head: [`Reply-To: old${month}@example.com`], at })
  comes('1', ada, 'Ann: a berth?', { ...form, head: ['Reply-To: ann@example.com'] })
  await sync()
  expect(await waiting()).toEqual(['ann@example.com'])
  comes('1', ada, 'Bob: a crane?', { ...form, head: ['Reply-To: bob@example.com'] })
  comes('1', 'old2@example.com', 'Still no answer!')
  await sync()
  expect((await waiting()).sort()).toEqual(['ann@example.com', 'bob@example.com', 'old2@example.com'])
})

it('answers whose subject holds what can’t be seen, with a telephone number copied from a contact', async () => {
  await use()
  comes('1', ann, 'Is a berth free?', {
    subject: 'Berth \u202d12\u202c \u{e0061}\u{e0062}\ufe0f\ufe0f\ufe0f',
  })
  await sync()
  expect(await listed()).toMatchObject([{ title: 'Berth 12 \ufffd\ufffd\ufffd' }])
  await (await answer('Call \u202d+45 12 34\u202c.')).approve()
  expect(made.mailbox.sent).toMatchObject([{ text: 'Call +45 12 34.' }])
  await expect(answer('Ida\u202eerø')).rejects.toThrow('“Ida[U+202E]erø”')
})

it('takes an answer to the customer’s other address for one', async () => {
  await use()
  const asked = comes('1', ann, 'Is a berth free?')
  const again = comes('1', 'ann@work.example', 'Write to me here.', { answers: asked })
  comes('1', ada, 'From Monday.', { answers: again, to: 'ann@work.example' })
  await sync()
  expect(await waiting()).toEqual([])
})

it('makes a case of its own of what somebody asks who had a say in another’s', async () => {
  await use()
  const anns = comes('1', ada, 'Ann: a berth?', { ...form, head: ['Reply-To: ann@example.com'] })
  comes('1', 'bob@example.com', 'It is for my boat.', { answers: anns })
  await sync()
  comes('1', ada, 'Bob: a crane?', { ...form, head: ['Reply-To: bob@example.com'] })
  await sync()
  expect(await saidTo('bob@example.com')).toEqual([['customer', 'Bob: a crane?']])
  expect(await saidTo('ann@example.com')).toHaveLength(2)
})

it('leaves a case closed when the founder writes to a supplier in its thread', async () => {
  await use()
  const asked = comes('1', ann, 'Is a berth free?')
  await sync()
  const { id: caseId } = (await listed())[0]!
  await made.at.founder.resolveCase({ ...own, caseId })
  comes('1', ada, 'Is one free?', { answers: asked, to: 'Per <per@supplier.example>' })
  await sync()
  expect(await listed()).toEqual([])
  expect(await saidTo('ann@example.com')).toHaveLength(2)
  comes('1', 'Per <per@supplier.example>', 'From Monday.')
  await sync()
  expect(await waiting()).toEqual(['ann@example.com'])
})

it('answers a customer whose program wants answers at the company itself', async () => {
  await use()
  comes('1', ann, 'Is a berth free?', { head: ['Reply-To: support@harbour.example'] })
  await sync()
  expect(await listed()).toMatchObject([{ customerRef: 'ann@example.com' }])
})

it.each([
  ['the whole conversation', 2],
  ['the letter that was answered', 1],
])('goes on with a case after the founder deleted %s', async (_, deleted) => {
  await use()
  const asked = comes('1', ann, 'Is a berth free?')
  const answered = comes('1', ada, 'From Monday.', { answers: asked, to: ann })
  await sync()
  made.mailbox.deletes(...[asked, answered].slice(0, deleted))
  comes(undefined, ann, 'And a crane?', { answers: answered, subject: 'Re: Berths' })
  await sync()
  expect(await saidTo('ann@example.com')).toEqual([
    ['customer', 'Is a berth free?'],
    ['support', 'From Monday.'],
    ['customer', 'And a crane?'],
  ])
  expect(await waiting()).toEqual(['ann@example.com'])
  await (await answer('A crane, too.')).approve()
  expect(made.mailbox.sent).toMatchObject([{ to: ['ann@example.com'], subject: 'Re: Berths' }])
})

it('goes on with a case whose answer had another subject, and so another thread', async () => {
  await use()
  const asked = comes(undefined, ann, 'Is a berth free?')
  await sync()
  const answered = comes(undefined, ada, 'From Monday.', { answers: asked, to: ann, subject: 'Your berth' })
  expect(answered.thread).not.toBe(asked.thread)
  await sync()
  expect(await waiting()).toEqual([])
  comes(undefined, ann, 'Thanks! And a crane?', { answers: answered, subject: 'Re: Your berth' })
  await sync()
  expect(await listed()).toHaveLength(1)
  expect(await saidTo('ann@example.com')).toHaveLength(3)
  expect(await (await answer('A crane, too.')).approve()).toMatchObject({ status: 'Executed' })
})

it('hears a letter that arrives after a later answer', async () => {
  await use()
  const asked = comes('1', ann, 'Is a berth free?')
  comes('1', ada, 'From Monday.', { answers: asked, to: ann })
  await sync()
  comes('1', ann, 'I meant tomorrow!', { answers: asked, at: new Date(clock.now.getTime() - 1500) })
  await sync()
  expect(await waiting()).toEqual(['ann@example.com'])
})

const bounce = [
  'Content-Type: multipart/report; report-type=delivery-status; boundary=next',
  '',
  '--next',
  'Content-Type: text/plain',
  '',
  'Address not found',
  '--next',
  'Content-Type: message/delivery-status',
  '',
  'Action: failed',
  '--next--',
].join('\r\n')

it('says that an answer came back', async () => {
  await use()
  comes('1', ann, 'Is a berth free?')
  await sync()
  const { approve, caseId } = await answer('From Monday.')
  await approve()
  const answers = made.mailbox.letters.at(-1)!
  const head = ['Auto-Submitted: auto-replied']
  comes('1', 'mailer-daemon@googlemail.com', '', { answers, head, source: bounce })
  await sync()
  expect(await saidTo('ann@example.com')).toContainEqual(['Mail delivery', 'Address not found'])
  expect(await waiting()).toEqual(['ann@example.com'])
  const { events } = await made.at.founder.getCase({ caseId })
  expect(events.at(-1)).toMatchObject({ kind: 'action_receipt', body: 'The reply was sent.' })
})

it('sees the founder’s own answers also where Gmail hides the folder of all letters', async () => {
  made.mailbox.hidden.add('[Gmail]/All Mail')
  await use()
  const asked = comes('1', ann, 'Is a berth free?')
  await sync()
  expect(await waiting()).toEqual(['ann@example.com'])
  comes('1', ada, 'From Monday.', { answers: asked, to: ann })
  await sync()
  expect(await waiting()).toEqual([])
})
