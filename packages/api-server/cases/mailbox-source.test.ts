// Customers who write to the founder's mailbox: their letters become cases, and approved answers join the thread.
import { expect, it } from 'vitest'
import { checkConnections } from '../integrations/keep-checked.ts'
import { seal } from '../integrations/secrets.ts'
import { actionHash } from '../store/canonical-json.ts'
import { supportByMail } from '../testing/mailbox/support-by-mail.ts'

const { own, made, connect, listed, answer, use, sync, comes } = supportByMail()

it('reads nothing before the founder says that customers write there', async () => {
  comes('1', 'ann@example.com', 'Is a berth free?')
  await expect(sync()).rejects.toThrow('not used for customers')
  expect(await made.at.founder.getCxConnection(own)).toBeNull()
  expect(await made.at.founder.getCxConnection({ ...own, source: 'gmail' })).toMatchObject({
    mailbox: 'ada@harbour.example',
    sync: { paused: true },
  })
  await use()
  expect(await made.at.founder.getCxConnection(own)).toMatchObject({
    id: made.connectionId,
    sync: { paused: false },
  })
  expect(await sync()).toEqual({ imported: 1, more: false, skipped: false })
})

it('is the same mailbox when it is connected again with capital letters', async () => {
  await use()
  comes('1', 'ann@example.com', 'Is a berth free?')
  await sync()
  await made.at.founder.saveGmailConnection({
    workspaceId: made.workspaceId,
    email: 'Ada@Harbour.example',
    password: 'abcd',
  })
  expect(await sync()).toMatchObject({ imported: 0 })
  expect(await listed()).toHaveLength(1)
})

/** As Google writes it over letters to an address that several people read. */
const GROUP = [
  'Precedence: list',
  'List-ID: <support.harbour.example>',
  'List-Unsubscribe: <mailto:googlegroups-manage+1+unsubscribe@googlegroups.com>,\r\n <https://groups.google.com/a/harbour.example/group/support/subscribe>',
  'X-Original-Sender: Ann@example.com',
]

it('knows a customer who writes to an address of the company that is a group', async () => {
  await use()
  // Where the sender's own host forbids others its name, the group stands as the writer.
  comes('1', 'support@harbour.example', 'Is a berth free?', { head: GROUP })
  await sync()
  const { approve } = await answer('Yes.')
  await approve()
  expect(made.mailbox.sent).toMatchObject([{ to: ['ann@example.com'] }])
})

it.each<[string, () => void]>([
  ['a newsletter', () => comes('1', 'jo@shop.example', 'Sale', { head: ['List-Unsubscribe: <x>'] })],
  ['a receipt', () => comes('1', 'no-reply@shop.example', 'Paid')],
  [
    'an automatic answer',
    () => comes('1', 'jo@x.example', 'Away', { head: ['Auto-Submitted: auto-replied'] }),
  ],
  [
    'what the founder began',
    () => {
      comes('1', 'ada@harbour.example', 'Can I show you a berth?', { to: 'lead@example.com' })
      comes('1', 'lead@example.com', 'Yes!')
    },
  ],
  ['a colleague’s letter', () => comes('1', 'bo@harbour.example', 'Lunch?')],
  ['a draft', () => comes('1', 'ann@example.com', 'Never sent', { isDraft: true })],
  [
    'a newsletter to the company’s group',
    () => comes('1', 'jo@shop.example', 'Sale', { head: [...GROUP, 'List-Unsubscribe: <https://x>'] }),
  ],
])('makes no case of %s', async (_, arrive) => {
  await use()
  arrive()
  comes('2', 'ann@example.com', 'Is a berth free?')
  await sync()
  expect(await listed()).toMatchObject([{ latestMessage: { writer: 'ann@example.com' } }])
})

it('knows programs by their addresses, and takes no customer for one', async () => {
  await use()
  const programs = ['payments-noreply', 'order_no.reply', 'calendar-notification', 'auto-confirm', 'mailer']
  const people = ['orders', 'norman.mailer', 'party-bounces', 'ann.newsletter', 'juno-reply']
  for (const name of [...programs, ...people]) comes(name, `${name}@example.com`, 'Hello')
  await sync()
  expect((await listed()).map(({ customerRef }) => customerRef.split('@')[0]).reverse()).toEqual(people)
})

it('keeps whole threads, goes on after what it has seen, and opens a closed case for a new letter', async () => {
  await use()
  comes('1', 'ann@example.com', 'Is a berth free?')
  comes('1', 'bo@harbour.example', 'Which week?')
  comes('1', 'ada@harbour.example', 'Not said yet', { isDraft: true })
  for (let more = 3; more <= 12; more++) comes(String(more), 'ann@example.com', `Question ${more}`)
  for (let more = 0; more < 45; more++) comes('99', 'no-reply@shop.example', 'Paid')
  comes('100', 'per@example.com', 'And for me?')
  expect(await sync()).toEqual({ imported: 11, more: true, skipped: false })
  expect(await sync()).toEqual({ imported: 1, more: false, skipped: false })
  expect(await sync()).toEqual({ imported: 0, more: false, skipped: false })
  const { id: caseId } = (await listed()).find(({ sources }) => sources[0]!.messages.length === 2)!
  expect(await made.at.founder.getCase({ caseId })).toMatchObject({
    messages: [
      { author: 'customer', content: 'Is a berth free?' },
      { author: 'support', content: 'Which week?' },
    ],
  })
  await made.at.founder.resolveCase({ ...own, caseId })
  comes('7', 'ann@example.com', 'Anybody there?')
  await sync()
  expect(await listed('resolved')).toMatchObject([{ sourceStatus: { category: 'closed' } }])
  comes('1', 'ann@example.com', 'The second.')
  expect(await sync()).toMatchObject({ imported: 1 })
  expect(await listed('resolved')).toEqual([])
  expect(await listed()).toContainEqual(
    expect.objectContaining({ sourceStatus: { value: 'open', category: 'open' } }),
  )
})

it('begins with the last month, and never comes back to what was written before', async () => {
  await use()
  comes('1', 'ann@example.com', 'Is a berth free?', { at: new Date('2026-01-10T12:00:00Z') })
  for (const _ of [1, 2]) expect(await sync()).toEqual({ imported: 0, more: false, skipped: false })
  comes('2', 'per@example.com', 'Is a berth free now?')
  expect(await sync()).toMatchObject({ imported: 1 })
})

it('misses no letter where the mailbox numbered all of them anew', async () => {
  await use()
  for (const thread of ['1', '2', '3']) comes(thread, 'ann@example.com', 'Is a berth free?')
  await sync()
  made.mailbox.letters.splice(0, 2)
  Object.assign(made.mailbox.numbering, { current: 2, before: 2 })
  comes('4', 'per@example.com', 'And for me?')
  await sync()
  expect((await listed()).filter(({ customerRef }) => customerRef === 'per@example.com')).toHaveLength(1)
  expect(await listed()).toHaveLength(4)
})

const refused = () => ['TAG NO [UNAVAILABLE] Temporary System Error']
const leftOut = () => ['TAG NO Some of the requested messages no longer exist']

it.each([
  ['refuses the search for new letters', /SEARCH SINCE/, refused],
  ['refuses the search for a thread', /SEARCH X-GM-THRID/, refused],
  ['leaves out the head of a letter', /ENVELOPE/, leftOut],
  ['leaves out the words of a letter', /BODY.PEEK\[TEXT\]/i, leftOut],
])('fails, and loses nothing, where the mailbox once %s', async (_, on, says) => {
  await use()
  comes('1', 'ann@example.com', 'Is a berth free?')
  made.mailbox.faults.push({ on, says })
  await expect(sync()).rejects.toThrow('Gmail could not be read')
  await sync()
  expect(await listed()).toMatchObject([{ sources: [{ messages: [{ content: 'Is a berth free?' }] }] }])
})

it('reads a letter whole that the founder opens in the same moment', async () => {
  await use()
  comes('1', 'ann@example.com', 'Is a berth free?')
  const says = (answer: string[]) => answer.toSpliced(-1, 0, '* 1 FETCH (UID 1 FLAGS (\\Seen))')
  made.mailbox.faults.push(...[/ENVELOPE/, /ENVELOPE/, /BODY.PEEK\[TEXT\]/i].map(on => ({ on, says })))
  await sync()
  expect(await listed()).toMatchObject([{ sources: [{ messages: [{ content: 'Is a berth free?' }] }] }])
})

const nested = (depth: number): string =>
  depth
    ? `Content-Type: multipart/mixed; boundary=b${depth}\r\n\r\n--b${depth}\r\n${nested(depth - 1)}`
    : 'Content-Type: text/plain\r\n\r\nDeep'

it('goes on after a letter that nobody can read, and reads one that is a page only', async () => {
  await use()
  comes('1', 'eve@example.com', '', { source: nested(300) })
  const page = '<head><title/></head><p>Is a berth free?</p>'
  comes('2', 'ann@example.com', '', { source: `Content-Type: text/html\r\n\r\n${page}` })
  await sync()
  const said = (await listed()).map(({ customerRef, sources }) => [
    customerRef,
    sources[0]!.messages[0]!.content,
  ])
  expect(Object.fromEntries(said)).toEqual({
    'eve@example.com': 'This letter can’t be shown here. Read it in Gmail.',
    'ann@example.com': 'Is a berth free?',
  })
})

it('takes nobody for a colleague where anybody can have an address, and answers who asked', async () => {
  await connect('ada@gmail.com')
  await use()
  const answers = comes('1', 'ann@gmail.com', 'Is a berth free?')
  comes('1', 'per@gmail.com', 'I am on her boat, too.', { answers })
  await sync()
  expect(await listed()).toMatchObject([{ customerRef: 'ann@gmail.com' }])
})

it('sends exactly the approved answer into the thread, to who wrote', async () => {
  await use()
  comes('1', 'ann@example.com', 'Is a berth free?', { id: '<question@x>' })
  await sync()
  const { caseId, approve } = await answer('Yes, from Monday.')
  expect(await made.at.founder.getCaseCapabilities({ ...own, caseId })).toMatchObject({
    available: true,
    statuses: [],
    reply: { supported: true },
  })
  expect(await approve()).toMatchObject({ status: 'Executed' })
  expect(made.mailbox.sent).toMatchObject([
    { subject: 'Re: Berths', answers: '<question@x>', to: ['ann@example.com'], text: 'Yes, from Monday.' },
  ])
})

it('answers nobody twice where Gmail did not confirm the first letter', async () => {
  await use()
  comes('1', 'ann@example.com', 'Is a berth free?')
  await sync()
  const { approve } = await answer('Yes.')
  made.mailbox.way.hangsUp = true
  expect(await approve()).toMatchObject({ status: 'Approved', error: true })
  made.mailbox.way.hangsUp = false
  await expect(answer('Yes.').then(again => again.approve())).rejects.toThrow('Say first what you found')
  expect(made.mailbox.sent).toEqual([])
})

it('sends nothing when the customer wrote again, and says why Gmail refused', async () => {
  await use()
  comes('1', 'ann@example.com', 'Is a berth free?')
  await sync()
  const { approve } = await answer('Yes.')
  comes('1', 'ann@example.com', 'Never mind.')
  expect(await approve()).toMatchObject({
    status: 'Failed',
    resultSummary: expect.stringContaining('nothing was sent'),
  })
  made.mailbox.way.refusal = Object.assign(new Error('Over quota'), { responseCode: 550 })
  expect(await (await answer('All right.')).approve()).toMatchObject({
    status: 'Failed',
    resultSummary: expect.stringContaining('Over quota'),
  })
  expect(made.mailbox.sent).toEqual([])
})

it('tries a password that Gmail refused no more before the founder checks it', async () => {
  await use()
  comes('1', 'ann@example.com', 'Is a berth free?')
  const { faults } = made.mailbox
  faults.push(
    ...Array(9).fill({ on: /^LOGIN/, says: () => ['TAG NO [AUTHENTICATIONFAILED] Invalid credentials'] }),
  )
  await expect(sync()).rejects.toThrow('Connect the mailbox again')
  await checkConnections(made.at.services)
  const { length } = faults
  await expect(sync()).rejects.toThrow('Connect the mailbox again')
  expect(faults).toHaveLength(length)
  faults.length = 0
  expect((await made.at.founder.getCxConnection({ ...own, source: 'gmail' }))?.sync.lastError).toContain(
    'refused',
  )
  expect(await made.at.founder.listTroubles(own)).toMatchObject([
    { title: 'Gmail no longer lets Quorvane in', route: '/settings/integrations?open=gmail' },
  ])
  await made.at.founder.checkGmailConnection({ workspaceId: made.workspaceId })
  expect(await made.at.founder.listTroubles(own)).toEqual([])
  expect(await sync()).toMatchObject({ imported: 1 })
})

const tooMany = () => ['TAG NO [ALERT] Too many simultaneous connections. (Failure)']

it('reads on after Gmail had too many readers at once, and with a password that was renewed meanwhile', async () => {
  await use()
  comes('1', 'ann@example.com', 'Is a berth free?')
  const { store, serverKey } = made.at.services
  const renewed = () => {
    const secret = seal(serverKey, made.connectionId, 'abcd')
    store.write(() => store.run('UPDATE connections SET secret = ? WHERE id = ?', secret, made.connectionId))
    return ['TAG NO [AUTHENTICATIONFAILED] Invalid credentials']
  }
  for (const says of [tooMany, renewed]) {
    made.mailbox.faults.push({ on: /^LOGIN/, says })
    await expect(sync()).rejects.toThrow('Gmail')
  }
  expect(await sync()).toMatchObject({ imported: 1 })
})

it('sends an answer in a case that the version before brought in', async () => {
  await use()
  const parts = ['text/plain\r\n\r\nIs a berth free?', 'image/jpeg\r\n\r\nx']
  const source = ['multipart/mixed; boundary=b\r\n', ...parts].join('\r\n--b\r\nContent-Type: ')
  const { at } = comes('1', 'ann@example.com', '', {
    id: '<question@x>',
    source: `Content-Type: ${source}\r\n--b--`,
  })
  await sync()
  const said = { id: '<question@x>', author: 'customer', content: 'Is a berth free?', at: at.toISOString() }
  const before = { id: '1', subject: 'Berths', customer: 'ann@example.com', topic: 'Email', status: null }
  const { store } = made.at.services
  store.write(() => {
    store.run('UPDATE cases SET source_revision = ?', actionHash({ ...before, messages: [said] }))
    store.run('UPDATE case_messages SET thread = NULL')
  })
  expect(await (await answer('Yes.')).approve()).toMatchObject({ status: 'Executed' })
})
