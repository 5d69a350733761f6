import type { AddressInfo } from 'node:net'
import { emptySalesLead, type SalesLead } from '@quorvane/operating-contracts'
import { SMTPServer } from 'smtp-server'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'

/** What the mailbox does with the next message. */
let answer: 'takes' | 'refuses' | 'hangs up'
const letters: string[] = []
const gmail = new SMTPServer({
  hideSTARTTLS: true,
  allowInsecureAuth: true,
  onAuth: ({ password }, _, done) =>
    password === 'abcd' ? done(null, { user: 'ada' }) : done(new Error('No')),
  async onData(stream, session, done) {
    const parts: Buffer[] = []
    for await (const part of stream) parts.push(part as Buffer)
    const said = answer
    if (said !== 'refuses')
      letters.push(`${session.envelope.rcptTo.map(to => to.address)}\n${Buffer.concat(parts)}`)
    if (said === 'hangs up') return gmailSocket(session.id)
    done(said === 'refuses' ? Object.assign(new Error('Too many today'), { responseCode: 550 }) : null)
  },
})
gmail.on('error', () => {})
const gmailSocket = (id: string) => {
  const { connections } = gmail as unknown as {
    connections: Set<{ id: string; _socket: { destroy(): void } }>
  }
  for (const one of connections) if (one.id === id) one._socket.destroy()
}

let at: FounderAtWork
let own: { workspaceSlug: string }
let workspaceId: string
const now = new Date('2026-03-10T12:00:00Z')
beforeAll(async () => {
  await new Promise<void>(done => gmail.listen(0, '127.0.0.1', done))
  const { port } = gmail.server.address() as AddressInfo
  at = await founderAtWork({
    now: () => now,
    gmail: { outbox: `smtp://127.0.0.1:${port}`, inbox: 'imap://127.0.0.1:1' },
  })
  own = { workspaceSlug: at.workspaceSlug }
  workspaceId = at.workspace.id
})
afterAll(async () => {
  await at.close()
  await new Promise<void>(done => gmail.close(done))
})
beforeEach(() => {
  answer = 'takes'
  letters.length = 0
})

async function leadWithDraft() {
  const draft = {
    id: 'd1',
    kind: 'draft' as const,
    subject: 'Berths',
    text: 'Shall I show you?',
    at: now.toISOString(),
  }
  const { id } = await at.founder.saveSalesRecord({
    ...own,
    document: {
      ...emptySalesLead(now.toISOString()),
      title: 'Kosterhavet',
      email: 'k@example.com',
      activities: [draft],
    },
  })
  const send = (expectedRevision = 1) =>
    at.founder.sendSalesDraftEmail({ ...own, recordId: id, activityId: 'd1', expectedRevision })
  const read = async () =>
    (await at.founder.getSalesRecord({ ...own, recordId: id })).record.document as SalesLead
  const settle = (sent: boolean, executionId: string) =>
    at.founder.resolveWorkspaceOperation({ workspaceId, executionId, applied: sent })
  return { id, send, read, settle }
}

it('sends nothing before a mailbox is connected, and connects none that refuses the password', async () => {
  const { send, read } = await leadWithDraft()
  await expect(send()).rejects.toThrow(/^Gmail is not connected/)
  expect((await read()).revision).toBe(1)
  const connect = (password: string) =>
    at.founder.saveGmailConnection({ workspaceId, email: 'ada@example.com', password })
  await expect(connect('wrong')).rejects.toThrow(/refused this address/)
  const { sendAvailable } = (await at.founder.listSalesRecords(own)).emailCapability
  expect(sendAvailable).toBe(false)
  await connect('ab cd')
  const { emailCapability } = await at.founder.listSalesRecords(own)
  expect(emailCapability).toMatchObject({ sendAvailable: true, sender: 'ada@example.com' })
})

it('sends a draft once, and lets the lead wait for its answer', async () => {
  const { send, read } = await leadWithDraft()
  const both = await Promise.allSettled([send(), send()])
  expect(both.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  expect(letters).toHaveLength(1)
  expect(letters[0]).toMatch(/^k@example.com\n.*From: ada@example.com.*Subject: Berths.*Shall I show you\?/s)
  expect(await read()).toMatchObject({
    stageId: 'contacted',
    dueDate: '2026-03-13',
    activities: [{ kind: 'sent', text: 'Shall I show you?' }],
  })
})

it('leaves the day of an agreed call as the founder set it, and moves on one that a message set', async () => {
  const { id: recordId, send, read } = await leadWithDraft()
  const change = async (lead: Partial<SalesLead>) => {
    const { revision, ...before } = await read()
    const document = { ...before, revision, ...lead }
    return (await at.founder.saveSalesRecord({ ...own, recordId, expectedRevision: revision, document }))
      .document.revision
  }
  await send(await change({ dueDate: '2026-03-12' }))
  expect(await read()).toMatchObject({ stageId: 'contacted', dueDate: '2026-03-12' })
  const again = async (activityId: string, dueDate: string) => {
    const draft = { id: activityId, kind: 'draft' as const, text: 'See you!', at: now.toISOString() }
    const expectedRevision = await change({ dueDate, activities: [...(await read()).activities, draft] })
    await at.founder.sendSalesDraftEmail({ ...own, recordId, activityId, expectedRevision })
    return (await read()).dueDate
  }
  expect(await again('d2', '2026-03-10')).toBe('2026-03-17')
  expect(await again('d3', '2026-03-17')).toBe('2026-03-24')
  expect(await again('d4', '2026-03-18')).toBe('2026-03-18')
  expect(await again('d5', '2026-06-01')).toBe('2026-06-01')
})

it('goes back to the day of a call that an earlier version kept with the reply', async () => {
  const { id: recordId, send, read } = await leadWithDraft()
  const { activities, ...lead } = await read()
  const reply = { id: 'r', kind: 'reply' as const, text: 'Thursday is fine', at: now.toISOString() }
  const document = { ...lead, activities: [...activities, { ...reply, dueDateBefore: '2026-03-12' }] }
  await at.founder.saveSalesRecord({ ...own, recordId, expectedRevision: 1, document })
  await send(2)
  expect(await read()).toMatchObject({ dueDate: '2026-03-12' })
})

it('sends no draft that another window changed since', async () => {
  const { id: recordId, send, read } = await leadWithDraft()
  const { activities, ...lead } = await read()
  const document = { ...lead, activities: [{ ...activities[0]!, text: 'Not yet' }] }
  await at.founder.saveSalesRecord({ ...own, recordId, expectedRevision: 1, document })
  await expect(send(1)).rejects.toThrow('changed since you opened it')
  expect(letters).toEqual([])
  await send(2)
  expect(letters).toMatchObject([expect.stringContaining('Not yet')])
})

it('keeps a refused draft ready to be sent again', async () => {
  const { send, read } = await leadWithDraft()
  answer = 'refuses'
  await expect(send()).rejects.toThrow(/^Gmail refused the message/)
  answer = 'takes'
  await send((await read()).revision)
  expect(letters).toHaveLength(1)
})

it('sends nothing again by itself when nobody knows whether it went out', async () => {
  const { send, read } = await leadWithDraft()
  answer = 'hangs up'
  await expect(send()).rejects.toThrow(/^Gmail did not confirm the message/)
  answer = 'takes'
  await expect(send((await read()).revision)).rejects.toThrow(/^Nobody knows yet whether/)
  expect(letters).toHaveLength(1)
})

it('keeps what the founder wrote since the message began to go out, as the next one', async () => {
  const { id: recordId, send, read, settle } = await leadWithDraft()
  answer = 'hangs up'
  await expect(send()).rejects.toThrow(/^Gmail did not confirm/)
  const { activities, ...lead } = await read()
  const document = { ...lead, activities: [{ ...activities[0]!, text: 'Shall I call you?' }] }
  await at.founder.saveSalesRecord({ ...own, recordId, expectedRevision: lead.revision, document })
  await settle(true, activities[0]!.unconfirmedExecutionId as string)
  expect((await read()).activities).toMatchObject([
    { kind: 'sent', text: 'Shall I show you?' },
    { kind: 'draft', text: 'Shall I call you?' },
  ])
  expect((await read()).activities[1]).not.toHaveProperty('sendingSince')
  expect(letters).toHaveLength(1)
})

it.each([true, false])(
  'goes on with a lead once the founder says what became of it (sent: %s)',
  async sent => {
    const { send, read, settle } = await leadWithDraft()
    answer = 'hangs up'
    await expect(send()).rejects.toThrow(/^Gmail did not confirm/)
    const executionId = (await read()).activities[0]!.unconfirmedExecutionId as string
    await settle(sent, executionId)
    const [message] = (await read()).activities
    expect(message).toMatchObject({ kind: sent ? 'sent' : 'draft', text: 'Shall I show you?' })
    expect(await read()).toMatchObject({ stageId: sent ? 'contacted' : 'found' })
    // Its answers are found by this id.
    if (sent) expect(letters[0]).toContain(message!.messageId)
    await expect(settle(sent, executionId)).rejects.toThrow('no longer waits')
  },
)
