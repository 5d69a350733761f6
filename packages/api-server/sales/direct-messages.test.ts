import { addDays, emptySalesLead, type SalesLead } from '@quorvane/operating-contracts'
import { beforeEach, expect, it, vi } from 'vitest'
import { startClocks } from '../clocks.ts'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import type { Fault } from '../testing/outside-service.ts'
import { until } from '../testing/test-server.ts'
import { fillNetworks } from '../testing/zernio/fill-networks.ts'
import { startZernio, type ZernioStandIn } from '../testing/zernio/stand-in.ts'
import { keepSaid } from './keep-said.ts'
import { readAllReplies } from './sync-replies.ts'

let at: FounderAtWork
let zernio: ZernioStandIn
let own: { workspaceSlug: string }
beforeEach(async () => {
  zernio = await startZernio()
  fillNetworks(zernio)
  at = await founderAtWork({ zernioAddress: zernio.address })
  own = { workspaceSlug: at.workspaceSlug }
  await at.founder.saveZernioConnection({ workspaceId: at.workspace.id, key: zernio.key })
  return () => Promise.all([at.close(), zernio.close()])
})

async function leadOn(handles: Record<string, string>) {
  const now = new Date().toISOString()
  const { id } = await at.founder.saveSalesRecord({
    ...own,
    document: {
      ...emptySalesLead(now),
      title: 'Ada',
      handles: Object.entries(handles).map(([platform, handle]) => ({ platform, handle })),
      activities: [{ id: 'd1', kind: 'draft' as const, text: 'Shall I show you?', at: now }],
    },
  })
  const read = async () =>
    (await at.founder.getSalesRecord({ ...own, recordId: id })).record.document as SalesLead
  const send = async (platform: string, to?: string) =>
    at.founder.sendSalesDraftMessage({
      ...own,
      input: { recordId: id, activityId: 'd1', expectedRevision: (await read()).revision, platform, to },
    })
  return { id, read, send }
}

it('says of each network whether the lead can be written to there', async () => {
  const { id } = await leadOn({ x: '@ada', instagram: 'karin.lind', facebook: 'ada', linkedin: 'ada' })
  const { channels } = await at.founder.getLeadChannels({ ...own, recordId: id })
  expect(channels.map(({ channel, handle, open }) => [channel, handle, open])).toEqual([
    ['x', '@ada', true],
    ['instagram', 'karin.lind', true],
    ['facebook', 'ada', false],
    ['linkedin', 'ada', false],
  ])
  expect(channels.filter(({ open }) => !open).every(({ reason }) => reason)).toBe(true)
})

it('writes to nobody whose name is only alike', async () => {
  const { send } = await leadOn({ instagram: 'karin' })
  await expect(send('instagram')).rejects.toThrow('haven’t written to you yet')
  expect(zernio.inbox.conversations[0]!.messages).toHaveLength(1)
})

it('reaches somebody who wrote without telling their handle', async () => {
  const { items } = await at.founder.listInbox(own)
  const { threadId } = items.find(({ kind }) => kind === 'conversation')!
  const { id } = await leadOn({})
  await at.founder.attachInboxLead({ ...own, input: { threadId, leadId: id } })
  const { channels } = await at.founder.getLeadChannels({ ...own, recordId: id })
  expect(channels).toEqual([
    { channel: 'instagram', handle: null, open: true, to: 'Karin Lind', reason: null },
  ])
})

it('writes to whom it names, also where the lead has another handle than who wrote to the company', async () => {
  const { items } = await at.founder.listInbox(own)
  const { threadId } = items.find(({ kind }) => kind === 'conversation')!
  const { id, send } = await leadOn({ instagram: 'per.holm' })
  await at.founder.attachInboxLead({ ...own, input: { threadId, leadId: id } })
  const named = async () => (await at.founder.getLeadChannels({ ...own, recordId: id })).channels[0]!.to!
  expect(await named()).toBe('Karin Lind')

  const [karin] = zernio.inbox.conversations
  const messages = [{ ...karin!.messages[0]!, id: 'm2' }]
  const per = { participantName: 'Per Holm', participantUsername: 'per.holm' }
  zernio.inbox.conversations.push({ ...karin!, id: 'conversation-per', ...per, messages })
  await expect(send('instagram', 'Karin Lind')).rejects.toThrow('would reach per.holm now')
  await send('instagram', await named())
  expect(zernio.inbox.conversations.map(one => one.messages.length)).toEqual([1, 2])
})

it('finds a message that the network took before the service failed, and sends no second one', async () => {
  const { read, send } = await leadOn({ instagram: 'karin.lind' })
  zernio.faults.push({ on: 'POST /v1/inbox/conversations', does: 'failed after', times: 1 })
  await send('instagram')
  expect(zernio.inbox.conversations[0]!.messages).toMatchObject([{}, { message: 'Shall I show you?' }])
  expect((await read()).activities).toMatchObject([{ kind: 'sent' }])
})

it.each([
  ['instagram', 'karin.lind'],
  ['x', 'ada'],
])('hears on %s who answers there, and what the founder answered in the inbox', async (platform, handle) => {
  const { id, read, send } = await leadOn({ [platform]: handle })
  // They commented on the same account before.
  for (const { threadId, kind } of (await at.founder.listInbox(own)).items)
    if (kind === 'comments') await at.founder.attachInboxLead({ ...own, input: { threadId, leadId: id } })
  await send(platform)
  const talk = zernio.inbox.conversations.find(one => one.participantUsername === handle)!
  const says = (message: string) => {
    const createdAt = new Date(Date.now() + 1000).toISOString()
    talk.messages.push({ ...talk.messages[0]!, id: message, message, direction: 'incoming', createdAt })
  }
  says('Gladly!')
  await at.founder.syncSalesReplies(own)
  await at.founder.syncSalesReplies(own)
  expect(await read()).toMatchObject({
    stageId: 'replied',
    activities: [{ kind: 'sent' }, { kind: 'reply', text: 'Gladly!', platform }],
  })
  const { items } = await at.founder.listInbox(own)
  const { threadId } = items.find(({ leadId, kind }) => leadId === id && kind === 'conversation')!
  const answer = { threadId, text: 'Tuesday?', target: null, expectedRevision: 0 }
  const { dueDate } = await read()
  await at.founder.sendInboxReply({ ...own, input: answer, requestId: platform })
  await at.founder.syncSalesReplies({ ...own, recordId: id })
  const answered = await read()
  expect(answered.activities.at(-1)).toMatchObject({ kind: 'sent', text: 'Tuesday?' })
  expect(answered.dueDate).toBe(addDays(dueDate!, 7))
})

it.each(['Sales', 'the inbox'])(
  'tells once what a lead answers soon after the first message from %s',
  async from => {
    if (from === 'Sales') await (await leadOn({ instagram: 'karin.lind' })).send('instagram')
    else {
      const { items } = await at.founder.listInbox(own)
      const { threadId } = items.find(({ kind }) => kind === 'conversation')!
      await at.founder.attachInboxLead({ ...own, input: { threadId } })
      const answer = { threadId, text: 'Two are free.', target: null, expectedRevision: 0 }
      await at.founder.sendInboxReply({ ...own, input: answer })
    }
    const { messages } = zernio.inbox.conversations[0]!
    const createdAt = new Date(Date.now() + 1000).toISOString()
    messages.push({ ...messages[0]!, id: 'reply', message: 'Gladly!', createdAt })
    await readAllReplies(at.services)
    const { items } = await at.founder.listNotifications({ workspaceId: at.workspace.id })
    expect(items.map(({ title }) => title)).toEqual([expect.stringMatching(/answered$/)])
  },
)

it('looks into the inbox of X, which costs money, only for who is written to there', async () => {
  const { send } = await leadOn({ instagram: 'karin.lind' })
  await send('instagram')
  const [karin] = zernio.inbox.conversations
  zernio.inbox.conversations.push({ ...karin!, id: 'on-x', accountId: 'x', platform: 'twitter' })
  await readAllReplies(at.services)
  const { store } = at.services
  const read = store.all<{ account_id: string }>('SELECT account_id FROM inbox_threads')
  expect(new Set(read.map(one => one.account_id))).toEqual(new Set(['ig', 'li']))
})

it.each([
  ['lost', { type: 'no_response' }, 0],
  ['won', { type: 'move', stageId: 'won' }, 0],
  ['left open', null, 0],
  ['put off to the next season', null, 200],
] as const)(
  'looks by itself into the inbox of X for a month only after the last word, or the day, of who was %s',
  async (_, event, putOff) => {
    const { id: recordId, read, send } = await leadOn({ x: 'ada' })
    await send('x')
    const document = await read()
    const { revision: expectedRevision } = document
    if (event) await at.founder.moveSalesLead({ ...own, recordId, expectedRevision, event })
    const dueDate = addDays(new Date().toISOString().slice(0, 10), putOff)
    if (putOff)
      await at.founder.saveSalesRecord({
        ...own,
        recordId,
        expectedRevision,
        document: { ...document, dueDate },
      })
    const { store } = at.services
    const [talk] = zernio.inbox.conversations
    const isRead = async (id: string, look = () => readAllReplies(at.services)) => {
      zernio.inbox.conversations.push({ ...talk!, id, accountId: 'x', platform: 'twitter' })
      await look()
      return store.get('SELECT 1 FROM inbox_threads WHERE external_id = ?', id) !== undefined
    }
    expect(await isRead('soon')).toBe(true)
    const now = vi.spyOn(store, 'now').mockReturnValue(new Date(Date.now() + 35 * 86_400_000))
    expect(await isRead('later')).toBe(false)
    if (putOff) {
      now.mockReturnValue(new Date(`${dueDate}T06:00:00Z`))
      expect(await isRead('on the day')).toBe(true)
    }
    // Whoever opens Sales after a pause is told.
    expect(await isRead('asked', () => at.founder.syncSalesReplies(own))).toBe(true)
  },
)

it('has the clocks look into X, which costs money, once for Sales and for a case that was made there', async () => {
  const { read, send } = await leadOn({ x: 'ada' })
  await send('x')
  const { conversations } = zernio.inbox
  const ada = conversations.find(({ accountId }) => accountId === 'x')!
  conversations.push({ ...conversations[0]!, id: 'complaint', accountId: 'x', platform: 'twitter' })
  const { items } = await at.founder.listInbox(own)
  const { threadId } = items.find(one => one.platform === 'x' && one.title === 'Karin Lind')!
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  const createdAt = new Date(Date.now() + 1000).toISOString()
  ada.messages.push({
    ...ada.messages[0]!,
    id: 'reply',
    direction: 'incoming',
    message: 'Gladly!',
    createdAt,
  })
  zernio.requests.length = 0
  const stop = startClocks(at.services)
  await until(async () => (await read()).stageId === 'replied')
  stop()
  expect(zernio.requests.filter(({ path }) => path === '/v1/inbox/conversations')).toHaveLength(1)
})

it('seeks on X, where each search costs money, for a month only after a message that it never confirmed', async () => {
  const { send } = await leadOn({ x: 'ada' })
  zernio.faults.push({ on: 'POST /v1/inbox/conversations', does: 'dropped', times: 1 })
  await expect(send('x')).rejects.toThrow('did not confirm')
  const searches = async () => {
    zernio.requests.length = 0
    await readAllReplies(at.services)
    return zernio.requests.filter(({ path }) => path.endsWith('/search')).length
  }
  expect(await searches()).toBe(1)
  vi.spyOn(at.services.store, 'now').mockReturnValue(new Date(Date.now() + 35 * 86_400_000))
  expect(await searches()).toBe(0)
})

it('counts whoever wrote first as written to once the founder answered them in the inbox', async () => {
  const { items } = await at.founder.listInbox(own)
  const { threadId } = items.find(({ kind }) => kind === 'conversation')!
  await at.founder.attachInboxLead({ ...own, input: { threadId } })
  const find = async () => (await at.founder.listSalesRecords(own)).leads[0]!
  await at.founder.syncSalesReplies(own)
  expect(await find()).toMatchObject({ title: 'Karin Lind', stageId: 'found', touches: 0 })
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Answer Karin' })
  const asked = [{ threadId }, { onlyWaiting: true }].map(input => calls('read_social_inbox', input))
  const told = expect.objectContaining({ leadRecordId: (await find()).id })
  expect(await at.agent.reports(sessionId, ...asked)).toEqual([told, expect.arrayContaining([told])])
  const { thread } = await at.founder.getInboxThread({ ...own, thread: { threadId } })
  const answer = { threadId, text: 'From Monday.', target: null, expectedRevision: thread.draftRevision }
  await at.founder.sendInboxReply({ ...own, input: answer })
  // Nobody looks at the leads.
  await readAllReplies(at.services)
  expect(await find()).toMatchObject({ stageId: 'replied', touches: 1, unansweredReply: false })
})

it('waits no longer for who was answered on the phone, and still for who only got a notice', async () => {
  const { items } = await at.founder.listInbox(own)
  const { threadId } = items.find(({ kind }) => kind === 'conversation')!
  await at.founder.attachInboxLead({ ...own, input: { threadId } })
  const { messages } = zernio.inbox.conversations[0]!
  const said = async (message: string, direction: 'incoming' | 'outgoing', seconds: number) => {
    const createdAt = new Date(Date.now() + seconds * 1000).toISOString()
    messages.push({ ...messages[0]!, id: `${message} ${seconds}`, message, direction, createdAt })
    await readAllReplies(at.services)
    return (await at.founder.listSalesRecords(own)).leads[0]
  }
  expect(await said('From Monday.', 'outgoing', -7200)).toMatchObject({ stageId: 'replied', touches: 1 })
  expect(await said('What does it cost?', 'incoming', 1)).toMatchObject({ unansweredReply: true })
  const notice = 'Thanks for your message! We are away, and answer tomorrow.'
  expect(await said(notice, 'outgoing', 9)).toMatchObject({ unansweredReply: true })
  expect(await said('Can you call me?', 'incoming', 60)).toMatchObject({ unansweredReply: true })
  expect(await said(notice, 'outgoing', 69)).toMatchObject({ unansweredReply: true })
  expect(await said('Ten a night.', 'outgoing', 90)).toMatchObject({ unansweredReply: false, touches: 2 })
})

it('leaves a call due that the founder confirms on the phone that day', async () => {
  const { id: recordId, read, send } = await leadOn({ instagram: 'karin.lind' })
  const { dueDate } = await read()
  await send('instagram')
  const lead = await read()
  const document = { ...lead, dueDate }
  await at.founder.saveSalesRecord({ ...own, recordId, expectedRevision: lead.revision, document })
  const { messages } = zernio.inbox.conversations[0]!
  const said = (message: string, direction: 'incoming' | 'outgoing', seconds: number) => {
    const createdAt = new Date(Date.now() + seconds * 1000).toISOString()
    messages.push({ ...messages[0]!, id: message, message, direction, createdAt })
  }
  said('Still at two?', 'incoming', 1)
  said('Sure, I call you.', 'outgoing', 60)
  await readAllReplies(at.services)
  expect(await read()).toMatchObject({ dueDate, activities: [{}, {}, { text: 'Sure, I call you.' }] })
})

it('hears who answers on X, where no search finds a conversation, and goes on in it', async () => {
  zernio.inbox.unsearchable.add('x')
  const { id, read, send } = await leadOn({ x: 'https://x.com/ada?s=20' })
  await send('x', 'ada')
  const talk = zernio.inbox.conversations.at(-1)!
  const answers = (message: string) => {
    const createdAt = new Date(Date.now() + 1000).toISOString()
    talk.messages.push({ ...talk.messages[0]!, id: message, message, direction: 'incoming', createdAt })
  }
  answers('Gladly!')
  await at.founder.syncSalesReplies(own)
  const lead = await read()
  expect(lead.activities).toMatchObject([{ kind: 'sent' }, { kind: 'reply', text: 'Gladly!' }])
  expect((await at.founder.listInbox(own)).items.filter(({ leadId }) => leadId === id)).toHaveLength(1)
  const next = { id: 'd1', kind: 'draft' as const, text: 'Tuesday?', at: lead.stageSince }
  const document = { ...lead, activities: [...lead.activities, next] }
  await at.founder.saveSalesRecord({ ...own, recordId: id, expectedRevision: lead.revision, document })
  await send('x')
  expect(talk.messages.map(({ message }) => message)).toEqual(['Shall I show you?', 'Gladly!', 'Tuesday?'])
})

it('hears who answers on X though the answer to the message got lost', async () => {
  zernio.inbox.unsearchable.add('x')
  const { read, send } = await leadOn({ x: 'ada' })
  zernio.faults.push({ on: 'POST /v1/inbox/conversations', does: 'lost', times: 1 })
  await expect(send('x')).rejects.toThrow('did not confirm')
  const executionId = (await read()).activities[0]!.unconfirmedExecutionId as string
  const { id: workspaceId } = at.workspace
  await at.founder.resolveWorkspaceOperation({ workspaceId, executionId, applied: true })
  const { messages } = zernio.inbox.conversations.at(-1)!
  const createdAt = new Date(Date.now() + 1000).toISOString()
  messages.push({ ...messages[0]!, id: 'yes', message: 'Gladly!', direction: 'incoming', createdAt })
  await at.founder.syncSalesReplies(own)
  expect((await read()).activities).toMatchObject([{ kind: 'sent' }, { kind: 'reply', text: 'Gladly!' }])
})

it('tells once of a message that the network took and confirmed only later', async () => {
  const { read, send } = await leadOn({ instagram: 'karin.lind' })
  await at.founder.listInbox(own)
  const { messages } = zernio.inbox.conversations[0]!
  zernio.faults.push({ on: 'POST /v1/inbox/conversations', does: 'lost' })
  const taken = setInterval(() => {
    // Nobody can look whether it stands there.
    if (messages.length > 1 && zernio.faults.length < 2)
      zernio.faults.push({ on: 'GET /v1/inbox', does: 500 })
  }, 1)
  await expect(send('instagram')).rejects.toThrow('did not confirm')
  clearInterval(taken)
  zernio.faults.length = 0
  await at.founder.syncSalesReplies(own)
  const executionId = (await read()).activities[0]!.unconfirmedExecutionId as string
  const { id: workspaceId } = at.workspace
  await at.founder.resolveWorkspaceOperation({ workspaceId, executionId, applied: true })
  await at.founder.syncSalesReplies(own)
  expect((await read()).activities.filter(({ kind }) => kind === 'sent')).toHaveLength(1)
})

it.each(['@', 'https://x.com/', ' '])('writes to nobody whose handle is “%s”', async handle => {
  const [karin] = zernio.inbox.conversations
  zernio.inbox.conversations.push({ ...karin!, id: 'nameless', participantUsername: '', accountId: 'x' })
  const { send } = await leadOn({ x: handle })
  await expect(send('x')).rejects.toThrow('haven’t written to you yet')
})

it('hears the answer of a lead who was written to under another handle before', async () => {
  zernio.inbox.reachable.add('ada.lind')
  const { id: recordId, read, send } = await leadOn({ x: 'ada' })
  await send('x')
  await at.founder.syncSalesReplies(own)
  const lead = await read()
  const corrected: SalesLead = {
    ...lead,
    handles: [{ platform: 'x', handle: 'ada.lind' }],
    activities: [...lead.activities, { id: 'd1', kind: 'draft', text: 'Hi', at: lead.stageSince }],
  }
  await at.founder.saveSalesRecord({
    ...own,
    recordId,
    expectedRevision: lead.revision,
    document: corrected,
  })
  await send('x')
  const { messages } = zernio.inbox.conversations.at(-1)!
  const createdAt = new Date(Date.now() + 1000).toISOString()
  messages.push({ ...messages[0]!, id: 'yes', message: 'Gladly!', direction: 'incoming', createdAt })
  await at.founder.syncSalesReplies(own)
  expect((await read()).activities.at(-1)).toMatchObject({ kind: 'reply', text: 'Gladly!' })
})

it.each<[Fault['does'] | null, number, RegExp | null]>([
  [null, 1, null],
  ['lost', 1, null],
  ['dropped', 0, /did not confirm/],
  [422, 0, /refused|takes no/],
])('starts a conversation once at most when the answer is %s', async (does, sent, refusal) => {
  const { read, send } = await leadOn({ x: 'ada' })
  if (does) zernio.faults.push({ on: 'POST /v1/inbox/conversations', does, times: 1 })
  if (refusal) await expect(send('x')).rejects.toThrow(refusal)
  else await send('x')
  expect(zernio.inbox.conversations.slice(1)).toHaveLength(sent)
  const [message] = (await read()).activities
  if (!refusal) expect(message).toMatchObject({ kind: 'sent', platform: 'x' })
  else expect(message).toMatchObject({ kind: 'draft' })
  // Only the founder can say what became of it.
  if (refusal?.source.includes('confirm')) {
    await expect(send('x')).rejects.toThrow('Say first what you found')
    expect(zernio.inbox.conversations.slice(1)).toHaveLength(sent)
  }
})

it.each([
  ['instagram', 'karin.lind'],
  ['x', 'ada'],
])('hears on %s what the founder adds on the phone', async (platform, handle) => {
  const { read, send } = await leadOn({ [platform]: handle })
  await send(platform)
  const first = await read()
  const { messages } = zernio.inbox.conversations.find(one => one.participantUsername === handle)!
  const createdAt = new Date(Date.now() + 3 * 86_400_000).toISOString()
  messages.push({
    ...messages[0]!,
    id: 'later',
    message: 'Did you see it?',
    direction: 'outgoing',
    createdAt,
  })
  await readAllReplies(at.services)
  const lead = await read()
  expect(lead.activities.map(({ text }) => text)).toEqual(['Shall I show you?', 'Did you see it?'])
  expect(lead.dueDate! > first.dueDate!).toBe(true)
})

it.each([
  ['on the phone, before a letter of theirs', { platform: 'instagram', isFromPhone: true }, {}],
  ['from Gmail, before their answer on Instagram', {}, { platform: 'instagram' }],
])(
  'leaves a lead waiting to whom the founder wrote %s, though it is heard of later',
  async (_, ours, theirs) => {
    const { id, read, send } = await leadOn({ instagram: 'karin.lind' })
    await send('instagram')
    const hears = (kind: 'sent' | 'reply', hours: number, way: object) => {
      const at = new Date(Date.now() + hours * 3_600_000).toISOString()
      return { kind, messageId: kind, text: kind, at, ...way }
    }
    const keep = (said: ReturnType<typeof hears>) => keepSaid(at.services.store, at.workspace.id, id, [said])
    keep(hears('reply', 2, theirs))
    const { dueDate } = await read()
    keep(hears('sent', 1, ours))
    const lead = await read()
    expect(lead.activities.map(({ text }) => text)).toEqual(['Shall I show you?', 'sent', 'reply'])
    expect(lead.dueDate).toBe(dueDate)
  },
)
