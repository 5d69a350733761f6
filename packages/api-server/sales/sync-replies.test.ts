import { emptySalesLead, type SalesLead, type SalesMove } from '@quorvane/operating-contracts'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { type Mailbox, startMailbox } from '../testing/mailbox/stand-in.ts'
import { until } from '../testing/test-server.ts'
import { keepRepliesRead } from './sync-replies.ts'

const now = new Date('2026-03-10T12:00:00Z')
let mailbox: Mailbox
let at: FounderAtWork
let own: { workspaceSlug: string }
const connect = (password: string) =>
  at.founder.saveGmailConnection({ workspaceId: at.workspace.id, email: 'ada@example.com', password })

beforeAll(async () => {
  mailbox = await startMailbox({ own: 'ada@example.com', now: () => now })
  at = await founderAtWork({ now: () => now, gmail: mailbox.gmail })
  own = { workspaceSlug: at.workspaceSlug }
})
afterAll(async () => {
  await at.close()
  await mailbox.close()
})

const leadWrittenTo = (title: string, email: string, messageId = '<ours@x>') =>
  at.founder.saveSalesRecord({
    ...own,
    document: {
      ...emptySalesLead(now.toISOString()),
      title,
      email,
      stageId: 'contacted',
      dueDate: '2026-04-01',
      activities: [{ id: 's', kind: 'sent' as const, text: 'Hi', at: '2026-03-05T10:00:00.000Z', messageId }],
    },
  })
const read = async (recordId: string) =>
  (await at.founder.getSalesRecord({ ...own, recordId })).record.document as SalesLead

it('puts each answer on record once, without what it quotes, and only from who was written to', async () => {
  const { id } = await leadWrittenTo('Ann', 'ann@example.com')
  const { id: other } = await leadWrittenTo('Bo', 'bo@example.com')
  await expect(at.founder.syncSalesReplies(own)).rejects.toMatchObject({ code: 'PRECONDITION_FAILED' })
  await connect('abcd')
  const letter = (from: string, day: string, messageId: string) => ({
    from,
    id: messageId,
    subject: 'Re: Berths',
    at: new Date(`${day}T08:00:00Z`),
    text: 'Hej!\nJa gärna!\nDen 5 mars 2026 skrev Ada\n<ada@example.com>:\n> Hi',
  })
  for (const one of [
    letter('ann@example.com', '2026-03-04', '<before@x>'),
    letter('joann@example.com', '2026-03-06', '<stranger@x>'),
    letter('Ann@example.com', '2026-03-07', '<answer@x>'),
  ])
    mailbox.write(one)
  await at.founder.syncSalesReplies(own)
  await at.founder.syncSalesReplies({ ...own, recordId: id })
  const lead = await read(id)
  expect(lead).toMatchObject({ stageId: 'replied', dueDate: '2026-03-10', revision: 2 })
  expect(lead.activities.slice(1)).toMatchObject([
    { kind: 'reply', subject: 'Re: Berths', text: 'Hej!\nJa gärna!', at: '2026-03-07T08:00:00.000Z' },
  ])
  expect(await read(other)).toMatchObject({ stageId: 'contacted', revision: 1 })
  expect(mailbox.commands.join()).not.toMatch(/STORE|SELECT/)
})

it('keeps what was answered between the quoted lines, and finds an answer of the same evening', async () => {
  await connect('abcd')
  const { id } = await leadWrittenTo('Cy', 'cy@example.com')
  const text = 'Hi Ada,\n\nOn 5 March Ada wrote:\n> When could we talk?\n\nTuesday at ten.\n\n> Bye'
  mailbox.write({ from: 'cy@example.com', id: '<between@x>', at: now, text })
  await at.founder.syncSalesReplies({ ...own, recordId: id })
  expect((await read(id)).activities.at(-1)).toMatchObject({ kind: 'reply', text })
  // Gmail counts its days in a zone of its own.
  expect(mailbox.commands.filter(one => one.includes('cy@')).join()).toMatch(/SINCE "?0?4-Mar-2026/i)
})

it('follows the thread of its letter, whoever answers there and whatever address the lead has now', async () => {
  await connect('abcd')
  const { id, document } = await leadWrittenTo('Gro', 'gro@example.org', '<to-gro@x>')
  const thread = { thread: '7', at: now, text: 'Yes!' }
  for (const one of [
    { ...thread, from: 'ada@example.com', id: '<to-gro@x>', at: new Date('2026-03-05T10:00:00Z') },
    { ...thread, from: 'mailer-daemon@example.org', id: '<bounce@x>' },
    { ...thread, from: 'gro@home.example', id: '<home@x>' },
    { ...thread, from: 'ada@example.com', id: '<thanks@x>' },
    { ...thread, from: 'gro@example.org', id: '<old@x>' },
    { ...thread, from: 'gro@home.example', id: '<other-talk@x>', thread: '8' },
  ])
    mailbox.write(one)
  const corrected = { ...(document as SalesLead), email: 'gro@example.net' }
  await at.founder.saveSalesRecord({ ...own, recordId: id, expectedRevision: 1, document: corrected })
  await at.founder.syncSalesReplies(own)
  const lead = await read(id)
  expect(lead).toMatchObject({ stageId: 'replied', dueDate: '2026-03-10' })
  expect(lead.activities.slice(1).map(({ messageId }) => messageId)).toEqual(['<home@x>', '<old@x>'])
})

it('finds the answer of a lost lead beside the others, and leaves the lead lost', async () => {
  await connect('abcd')
  const { id: recordId } = await leadWrittenTo('Eva', 'eva@example.com')
  const event = { type: 'lost' as const, lostReasonId: 'no_response' }
  await at.founder.moveSalesLead({ ...own, recordId, expectedRevision: 1, event })
  mailbox.write({ from: 'eva@example.com', id: '<late@x>', at: now, text: 'Sorry, yes!' })
  await at.founder.syncSalesReplies(own)
  expect(await read(recordId)).toMatchObject({ status: 'lost', dueDate: null })
  expect((await read(recordId)).activities.at(-1)).toMatchObject({ kind: 'reply', text: 'Sorry, yes!' })
})

it('reads what a lost lead wrote as soon as it is reopened, before the founder answers', async () => {
  await connect('abcd')
  const { id: recordId } = await leadWrittenTo('Ida', 'ida@example.com')
  const move = (expectedRevision: number, event: SalesMove) =>
    at.founder.moveSalesLead({ ...own, recordId, expectedRevision, event })
  await move(1, { type: 'no_response' })
  mailbox.write({ from: 'ida@example.com', id: '<back@x>', at: now, text: 'Could you after all?' })
  await move(2, { type: 'reopen' })
  await until(async () => (await read(recordId)).activities.at(-1)?.kind === 'reply')
})

const nested = (depth: number): string =>
  depth
    ? `Content-Type: multipart/mixed; boundary=b${depth}\r\n\r\n--b${depth}\r\n${nested(depth - 1)}\r\n--b${depth}--`
    : 'Content-Type: text/plain\r\n\r\nDeep'

it('reads on after a letter that is no plain text, or that nobody can read', async () => {
  await connect('abcd')
  const { id } = await leadWrittenTo('Di', 'di@example.com')
  const page = `<head><title>x</title><style>p{}</style></head><p>Yes &amp; soon.</p><p>Di</p>
    <div>On 5 March 2026 Ada wrote:<blockquote><p>Hi</p></blockquote></div>`
  const letter = { from: 'di@example.com', at: now }
  for (const one of [
    { ...letter, id: '<bomb@x>', source: nested(300) },
    { ...letter, id: '<page@x>', source: `Content-Type: text/html\r\n\r\n${page}` },
    { ...letter, id: '<picture@x>', source: 'Content-Type: text/html\r\n\r\n<img src="x">' },
  ])
    mailbox.write(one)
  await at.founder.syncSalesReplies({ ...own, recordId: id })
  const unread = 'This answer can’t be shown here. Read it in your mailbox.'
  const replies = (await read(id)).activities.slice(1)
  expect(replies.map(({ text }) => text)).toEqual([unread, 'Yes & soon.\nDi', unread])
})

it('does not take a search that was refused for no answers', async () => {
  await connect('abcd')
  const { id: recordId } = await leadWrittenTo('Fay', 'fay@example.com')
  mailbox.faults.push({ on: /SEARCH/, says: () => ['TAG NO Temporary System Error'] })
  await expect(at.founder.syncSalesReplies({ ...own, recordId })).rejects.toThrow('Gmail could not be read')
})

it('says that the mailbox must be connected again when the password is no longer taken', async () => {
  await connect('withdrawn')
  await expect(at.founder.syncSalesReplies(own)).rejects.toMatchObject({
    code: 'PRECONDITION_FAILED',
    message: 'Gmail refused the app password. Connect the mailbox again.',
  })
})

it('hears of an answer while nobody looks at the leads', async () => {
  await connect('abcd')
  const { id } = await leadWrittenTo('Cleo', 'cleo@example.com')
  mailbox.write({ from: 'cleo@example.com', at: new Date('2026-03-08T08:00:00Z'), text: 'Call me' })
  const stop = keepRepliesRead(at.services)
  await until(async () => (await read(id)).stageId === 'replied')
  stop()
})
