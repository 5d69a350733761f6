// An inbox against networks that really answer: what the founder writes stands there once, or is shown as unconfirmed.
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { beginDueRuns } from '../automations/begin-due-runs.ts'
import { companySituation } from '../automations/situation/company-situation.ts'
import { caseSituation } from '../cases/case-situation.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import { happened } from '../happenings/happening.ts'
import { readAllReplies } from '../sales/sync-replies.ts'
import { calls } from '../sample/sample-agent.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { type Mailbox, startMailbox } from '../testing/mailbox/stand-in.ts'
import type { Fault } from '../testing/outside-service.ts'
import { fillNetworks } from '../testing/zernio/fill-networks.ts'
import { startZernio, type ZernioStandIn } from '../testing/zernio/stand-in.ts'
import type { InboxKind } from './records.ts'

const HOUR = 60 * 60_000
let at: FounderAtWork
let mailbox: Mailbox
let zernio: ZernioStandIn
let own: { workspaceSlug: string }
let workspaceId: string
let clock = 0
const now = () => new Date(Date.now() + clock)

let port = 0
beforeAll(async () => {
  const first = await startZernio()
  mailbox = await startMailbox({ now })
  at = await founderAtWork({ now, clocks: false, zernioAddress: first.address, gmail: mailbox.gmail })
  port = Number(new URL(first.address).port)
  await first.close()
})
afterAll(async () => {
  await at.close()
  await mailbox.close()
})

beforeEach(async () => {
  clock = 0
  zernio = await startZernio({ now, port })
  fillNetworks(zernio)
  const workspace = await at.founder.createWorkspace({ name: 'Harbour', timezone: 'UTC' })
  own = { workspaceSlug: workspace.slug }
  workspaceId = workspace.id
  await at.founder.saveZernioConnection({ workspaceId, key: zernio.key })
  return () => zernio.close()
})

const list = () => at.founder.listInbox(own)
const itemOf = async (kind: InboxKind) => (await list()).items.find(item => item.kind === kind)!
async function open(kind: InboxKind) {
  const { threadId } = await itemOf(kind)
  const read = () => at.founder.getInboxThread({ ...own, thread: { threadId } })
  const reply = async (text: string, target: string | null = null) =>
    at.founder.sendInboxReply({
      ...own,
      input: { threadId, text, target, expectedRevision: (await read()).thread.draftRevision },
    })
  return { threadId, read, reply }
}
/** Sends from a window that doesn't read the thread in between. */
async function sameReply(kind: InboxKind) {
  const { threadId, read } = await open(kind)
  const { draftRevision: expectedRevision } = (await read()).thread
  const input = { threadId, text: 'Yes.', target: null, expectedRevision }
  return () => at.founder.sendInboxReply({ ...own, input })
}
const messages = () => zernio.inbox.conversations[0]!.messages.filter(one => one.direction === 'outgoing')
/** What the founder is told by itself. */
const told = async () => {
  await readAllReplies(at.services)
  const { items } = await at.founder.listNotifications({ workspaceId })
  return items.flatMap(({ title, body, readAt }) => (readAt ? [] : `${title}: ${body}`))
}
const comments = () =>
  zernio.inbox.commentedPosts[0]!.comments.flatMap(one => [one, ...(one.replies ?? [])]).filter(
    one => one.from.isOwner,
  )
const ANSWERS = {
  conversation: ['POST /v1/inbox/conversations', messages],
  comments: ['POST /v1/inbox/comments', comments],
} as const

it('lists who waits, the newest first, and hides nothing behind an account that fails', async () => {
  const { items, waiting, accounts, errors } = await list()
  expect(items.map(item => [item.kind, item.waiting])).toEqual([
    ['conversation', true],
    ['comments', true],
    ['mention', false],
  ])
  expect([waiting, accounts.length, errors]).toEqual([2, 3, []])
  zernio.inbox.failing.set('ig', 'Sign in again.')
  const later = await list()
  expect(later.errors).toEqual(['@ig: Sign in again.'])
  expect(later.items).toEqual(items)
  zernio.faults.push({ on: 'GET /v1/inbox', does: 500 })
  expect(await list()).toMatchObject({
    items,
    errors: ['Zernio has trouble at the moment. Try again later.'],
  })
})

it('tells of a private message while nobody looks, once, until it was answered', async () => {
  const [talk] = zernio.inbox.conversations
  const says = (message: string, direction: 'incoming' | 'outgoing') => {
    clock += HOUR
    const createdAt = now().toISOString()
    talk!.messages.push({ ...talk!.messages[0]!, id: message, direction, message, createdAt })
  }
  // Each look into the inbox of X costs money.
  zernio.inbox.conversations.push({ ...talk!, id: 'on-x', accountId: 'x', platform: 'twitter' })
  // Whoever connects an account would hear of each talk that it had in the last week.
  const ago = (hours: number) => new Date(Date.now() - hours * HOUR).toISOString()
  const answer = { ...talk!.messages[0]!, id: 'answer', direction: 'outgoing' as const, createdAt: ago(32) }
  const thanks = { ...talk!.messages[0]!, createdAt: ago(30) }
  zernio.inbox.conversations.push({ ...talk!, id: 'over', messages: [answer, thanks] })
  const asked = `Karin Lind wrote on Instagram: ${talk!.messages[0]!.message}`
  expect(await told()).toEqual([asked])
  expect(await told()).toEqual([asked])
  await at.founder.markAllNotificationsRead({ workspaceId })
  expect(await told()).toEqual([])
  says('Hello?', 'incoming')
  expect(await told()).toEqual(['Karin Lind wrote on Instagram: Hello?'])
  // On the phone.
  says('Yes, there is room!', 'outgoing')
  expect(await told()).toEqual([])
})

it('has open threads show what was written: “Done” counts up to there, and the news of it as read at once', async () => {
  const [talk, post] = [await itemOf('conversation'), await itemOf('comments')]
  const { comments } = zernio.inbox.commentedPosts[0]!
  comments.push({ ...comments[0]!, id: 'c2', createdTime: now().toISOString() })
  const { changes } = at.services.store
  const before = changes.latest(workspaceId)
  await told()
  expect(changes.after(workspaceId, before)).toMatchObject([
    // An open list would look into all networks again, and each look into X costs money.
    { entity: 'inbox_thread', id: post.threadId },
    { entity: 'inbox_thread', id: talk.threadId },
    { entity: 'notification' },
  ])
})

it('looks into X, which costs money, for a month only after what a draft answers, or after a case went on there', async () => {
  const [talk] = zernio.inbox.conversations
  const isRead = async (id: string) => {
    zernio.inbox.conversations.push({ ...talk!, id, accountId: 'x', platform: 'twitter' })
    await readAllReplies(at.services)
    return at.services.store.get('SELECT 1 FROM inbox_threads WHERE external_id = ?', id) !== undefined
  }
  expect(await isRead('unasked')).toBe(false)
  const { threadId } = (await list()).items.find(({ platform }) => platform === 'x')!
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Answer' })
  await at.agent.reports(sessionId, calls('draft_inbox_reply', { threadId, text: 'Yes.' }))
  expect(await isRead('just drafted')).toBe(true)
  clock = 31 * 24 * HOUR
  expect(await isRead('never sent')).toBe(false)
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  expect(await isRead('just made')).toBe(true)
  clock *= 2
  expect(await isRead('left')).toBe(false)
  const input = { threadId, text: 'Yes.', target: null, expectedRevision: 1 }
  await at.founder.sendInboxReply({ ...own, input })
  expect(await isRead('just answered')).toBe(true)
})

it('tells after a weekend of the first question that a new account ever got', async () => {
  const [talk] = zernio.inbox.conversations.splice(0)
  zernio.inbox.commentedPosts.splice(0)
  zernio.inbox.mentions.splice(0)
  expect(await told()).toEqual([])
  clock += 60 * HOUR
  const createdAt = new Date(now().getTime() - 40 * HOUR).toISOString()
  zernio.inbox.conversations.push({ ...talk!, messages: [{ ...talk!.messages[0]!, createdAt }] })
  expect(await told()).toHaveLength(1)
})

it('tells once of a message whose network names another time zone, and beside a draft that the founder left', async () => {
  const { threadId } = await open('conversation')
  const input = { threadId, text: 'We have', target: null, expectedRevision: 0 }
  await at.founder.saveInboxDraft({ ...own, input })
  const [talk] = zernio.inbox.conversations
  const createdAt = new Date(now().getTime() + 2 * HOUR).toISOString().replace('Z', '+02:00')
  talk!.messages.push({ ...talk!.messages[0]!, id: 'again', message: 'Hello?', createdAt })
  expect(await told()).toEqual(['Karin Lind wrote on Instagram: Hello?'])
  await at.founder.markAllNotificationsRead({ workspaceId })
  expect(await told()).toEqual([])
})

it('tells of what a lead writes, unless Sales does', async () => {
  const { threadId, reply } = await open('conversation')
  await at.founder.attachInboxLead({ ...own, input: { threadId } })
  const [talk] = zernio.inbox.conversations
  const hears = async (message: string) => {
    clock += HOUR
    const createdAt = now().toISOString()
    talk!.messages.push({ ...talk!.messages[0]!, id: message, message, createdAt })
    await readAllReplies(at.services)
    return told()
  }
  expect(await hears('Hello?')).toEqual(['Karin Lind wrote on Instagram: Hello?'])
  await reply('From Monday.')
  expect(await hears('And the price?')).toEqual(['Karin Lind answered: And the price?'])
  await at.founder.markAllNotificationsRead({ workspaceId })

  const { id: recordId, revision: expectedRevision } = (await at.founder.listSalesRecords(own)).leads[0]!
  const event = { type: 'move' as const, stageId: 'won' }
  await at.founder.moveSalesLead({ ...own, recordId, expectedRevision, event })
  await at.founder.saveGmailConnection({ workspaceId, email: 'ada@harbour.example', password: 'abcd' })
  await at.founder.configureCxConnection({ ...own, configuration: { source: 'gmail', paused: false } })
  expect(await hears('Where do I moor?')).toEqual(['Karin Lind wrote on Instagram: Where do I moor?'])
})

it.each([['updatedTime'], ['createdTime'], ['publishedAt']])(
  'lists what comes without %s, at the time at which it was first seen',
  async field => {
    zernio.faults.push({ on: 'GET /v1/inbox', does: { without: [field] } })
    const first = await list()
    expect(first).toMatchObject({ items: [{}, {}, {}], errors: [] })
    clock = HOUR
    expect((await list()).items.map(({ at }) => at)).toEqual(first.items.map(({ at }) => at))
  },
)

it('comes to every thread, however many newer ones can’t be read', async () => {
  const { commentedPosts } = zernio.inbox
  const newer = Array.from({ length: 20 }, (_, n) => `gone-${n}`)
  for (const id of newer) commentedPosts.push({ ...commentedPosts[0]!, id, createdTime: now().toISOString() })
  zernio.faults.push({ on: 'GET /v1/inbox/comments/gone', does: 404 })
  await list()
  expect(await itemOf('comments')).toMatchObject({ title: 'The season opens.', waiting: true })
})

it('hides nothing behind a row that can’t be read', async () => {
  const { mentions } = zernio.inbox
  mentions.push({ ...mentions[0], id: undefined })
  expect(await list()).toMatchObject({
    items: [{}, {}, {}],
    errors: [expect.stringContaining('could not be read')],
  })
})

it.each(
  (['conversation', 'comments'] as const).flatMap(kind =>
    (['lost', 'dropped', 429] as const).map(does => ({ kind, does })),
  ),
)('answers $kind once when the first answer is $does', async ({ kind, does }) => {
  const [on, sent] = ANSWERS[kind]
  const { read, reply } = await open(kind)
  zernio.faults.push({ on, does, times: 1 })
  expect(await reply('Yes, at the north pier.')).toMatchObject({ status: 'sent' })
  expect(sent()).toHaveLength(1)
  expect((await read()).thread).toMatchObject({ draft: null, sending: null })
  expect((await itemOf(kind)).waiting).toBe(false)
})

it.each([
  ['conversation', 'dropped'],
  ['conversation', 'page'],
  ['comments', 'page'],
] as const)(
  'keeps an unconfirmed reply to %s until the founder sends it again, as the same one: %s',
  async (kind, does) => {
    const [on, sent] = ANSWERS[kind]
    const { threadId, read, reply } = await open(kind)
    const fault: Fault = { on, does }
    zernio.faults.push(fault)
    expect(await reply('Yes.')).toMatchObject({ status: 'unconfirmed' })
    expect((await read()).thread).toMatchObject({
      draft: { text: 'Yes.' },
      sending: { isUnderWay: false, canRepeat: true },
    })
    // Being refused now doesn't tell what became of the first try.
    fault.does = 403
    expect(await reply('Yes.')).toMatchObject({ status: 'unconfirmed' })
    expect(sent()).toHaveLength(0)
    zernio.faults.length = 0
    expect(await reply('Something else')).toMatchObject({ status: 'sent' })
    expect(sent()).toMatchObject([{ message: 'Yes.' }])
    expect((await read()).thread).toMatchObject({ draft: null, sending: null })
    expect(threadId).toBeTruthy()
  },
)

it('finds an unconfirmed reply where it stands, and otherwise lets the founder discard it', async () => {
  const { threadId, read, reply } = await open('conversation')
  zernio.faults.push({ on: 'POST /v1/inbox/conversations', does: 'lost' })
  expect(await reply('Yes.')).toMatchObject({ status: 'unconfirmed' })
  expect((await read()).thread).toMatchObject({ draft: null, sending: null })
  zernio.faults[0]!.does = 'dropped'
  await reply('And in June too.')
  clock = 24 * HOUR
  expect((await read()).thread.sending).toMatchObject({ canRepeat: false })
  await expect(reply('And in June too.')).rejects.toThrow('too old')
  await at.founder.discardInboxReply({ ...own, input: { threadId } })
  expect((await read()).thread).toMatchObject({ draft: null, sending: null })
  expect(messages()).toHaveLength(1)
})

it.each(['conversation', 'comments'] as const)(
  'sends a reply to %s again as the same one, where the network has it and doesn’t show it yet',
  async kind => {
    const [on, sent] = ANSWERS[kind]
    const send = await sameReply(kind)
    zernio.faults.push({ on, does: 'lost' })
    expect(await send()).toMatchObject({ status: 'unconfirmed' })
    zernio.faults.length = 0
    sent()[0]!.message = 'Not shown yet'
    expect(await send()).toMatchObject({ status: 'sent' })
    expect(sent()).toHaveLength(1)
  },
)

it.each(['conversation', 'comments'] as const)(
  'looks before it sends a reply to %s again, and sends none while it can’t see',
  async kind => {
    const [on, sent] = ANSWERS[kind]
    const send = await sameReply(kind)
    zernio.faults.push(
      { on, does: 'failed after', times: 1 },
      { on: 'GET /v1/inbox', does: 403, times: 1 },
      { on: 'GET /v1/inbox', does: { without: ['messages', 'comments'] }, times: 1 },
    )
    for (const status of ['unconfirmed', 'unconfirmed', 'unconfirmed', 'sent']) {
      expect(await send()).toMatchObject({ status })
      expect(sent()).toHaveLength(1)
    }
  },
)

it('takes the same words to somebody else for no proof', async () => {
  const { read, reply } = await open('comments')
  const [first] = zernio.inbox.commentedPosts[0]!.comments
  zernio.inbox.commentedPosts[0]!.comments.push({ ...first!, id: 'c2' })
  await read()
  expect(await reply('Thank you!', 'c1')).toMatchObject({ status: 'sent' })
  zernio.faults.push({ on: 'POST /v1/inbox/comments', does: 'dropped' })
  expect(await reply('Thank you!', 'c2')).toMatchObject({ status: 'unconfirmed' })
  expect((await read()).thread.sending).toMatchObject({ canRepeat: true })
})

it('answers a comment privately once, and repeats nothing that may have arrived', async () => {
  const { threadId, read } = await open('comments')
  const answer = () =>
    at.founder.sendInboxPrivateReply({ ...own, input: { threadId, commentId: 'c1', text: 'Call us.' } })
  zernio.faults.push({ on: 'POST /v1/inbox/comments/instagram-post-1/c1', does: 403, times: 1 })
  expect(await answer()).toMatchObject({ status: 'refused' })
  zernio.faults.push({ on: 'POST /v1/inbox/comments/instagram-post-1/c1', does: 'lost', times: 1 })
  expect(await answer()).toMatchObject({ status: 'unconfirmed' })
  expect(await read()).toMatchObject({
    unconfirmed: [{ to: 'Per Holm', text: 'Call us.' }],
    comments: [{ canPrivateReply: false }],
  })
  await expect(answer()).rejects.toThrow('privately any more')
  expect(zernio.inbox.privateReplies).toHaveLength(1)
})

it('lets nobody wait who was answered privately, and tells agents what was said', async () => {
  const { threadId } = await open('comments')
  await at.founder.sendInboxPrivateReply({ ...own, input: { threadId, commentId: 'c1', text: 'Call us.' } })
  clock = HOUR
  expect(await itemOf('comments')).toMatchObject({ waiting: false, preview: 'You: Call us.' })
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Answer' })
  expect(await at.agent.reports(sessionId, calls('read_social_inbox', { threadId }))).toMatchObject([
    { said: [{ id: 'c1', answeredPrivately: 'Call us.' }] },
  ])
})

it('spares the support agent a look at what was answered privately', async () => {
  const { threadId, read } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  const caseId = (await read()).thread.caseId!
  await at.founder.sendInboxPrivateReply({ ...own, input: { threadId, commentId: 'c1', text: 'Call us.' } })
  expect(await at.founder.getCase({ caseId })).toMatchObject({ investigation: null })
  expect(JSON.stringify(await at.founder.getCase({ caseId }))).toContain('Call us.')
})

it.each([
  ['publicly', 'one commenter', 'c1'],
  ['privately', 'one commenter', 'c1'],
  ['publicly', 'everybody', undefined],
  ['privately', 'everybody', undefined],
])(
  'lets a complaint wait where only somebody else under the post was answered %s, in a case of %s, and nobody once all were',
  async (how, _, commentId) => {
    const { comments } = zernio.inbox.commentedPosts[0]!
    const asks = (id: string, name: string) =>
      comments.push({
        ...comments[0]!,
        id,
        message: 'What does it cost?',
        from: { name, username: name },
        replies: [],
        createdTime: now().toISOString(),
      })
    asks('c2', 'Bo')
    const { threadId, read, reply } = await open('comments')
    await at.founder.makeInboxCase({ ...own, input: { threadId, commentId } })
    const caseId = (await read()).thread.caseId!
    const answer = (commentId: string) =>
      how === 'publicly'
        ? reply('Ten a night.', commentId)
        : at.founder.sendInboxPrivateReply({ ...own, input: { threadId, commentId, text: 'Ten a night.' } })
    const waiting = async () => (await at.founder.listCases({ ...own, filter: 'needs_me' })).total
    await answer('c2')
    expect(await at.founder.getCase({ caseId })).toMatchObject({ investigation: { status: 'queued' } })
    expect(await waiting()).toBe(1)
    await answer('c1')
    expect(await waiting()).toBe(0)
    clock = HOUR
    asks('c3', 'Eva')
    await list()
    expect(await waiting()).toBe(1)
    await answer('c3')
    expect(await waiting()).toBe(0)
    expect(await at.founder.getCase({ caseId })).toMatchObject({ investigation: null })
  },
)

it('lets nobody wait whom the founder was done with, nor for who isn’t the case’s customer', async () => {
  const { comments } = zernio.inbox.commentedPosts[0]!
  const asks = (id: string, name: string) => {
    clock += HOUR
    const from = { name, username: name }
    comments.push({ ...comments[0]!, id, from, replies: [], createdTime: now().toISOString() })
  }
  // Some networks don't tell who wrote.
  asks('c2', '')
  asks('c3', 'Per')
  const { threadId, read, reply } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId, commentId: 'c1' } })
  const waiting = async () => (await at.founder.listCases({ ...own, filter: 'needs_me' })).total
  await reply('Sorry! It is mended.', 'c1')
  expect(await waiting()).toBe(0)
  asks('c4', 'Per Holm')
  await read()
  expect(await waiting()).toBe(1)
  await at.founder.setInboxThreadState({ ...own, input: { threadId, state: 'done' } })
  asks('c5', 'Bo')
  await read()
  await reply('Ten a night.', 'c5')
  expect(await waiting()).toBe(0)
})

it('lets nobody wait in everybody’s case whom the founder was done with before it was made', async () => {
  const { comments } = zernio.inbox.commentedPosts[0]!
  const { threadId, read, reply } = await open('comments')
  await at.founder.setInboxThreadState({ ...own, input: { threadId, state: 'done' } })
  clock = HOUR
  const from = { name: 'Uwe', username: 'uwe' }
  comments.push({ ...comments[0]!, id: 'c2', from, createdTime: now().toISOString() })
  await read()
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  const waiting = async () => (await at.founder.listCases({ ...own, filter: 'needs_me' })).total
  expect(await waiting()).toBe(1)
  await reply('Sorry! It is mended.', 'c2')
  expect(await waiting()).toBe(0)
  const { caseId } = (await read()).thread
  expect(await at.founder.getCase({ caseId: caseId! })).toMatchObject({ investigation: null })
})

it('lets a complaint wait in everybody’s case that was told only once the founder was done', async () => {
  const { comments } = zernio.inbox.commentedPosts[0]!
  const asks = (id: string, name: string, at: number) => {
    const createdTime = new Date(Date.now() + at).toISOString()
    comments.push({ ...comments[0]!, id, from: { name, username: name }, replies: [], createdTime })
  }
  clock = HOUR
  asks('c2', 'Bo', HOUR)
  const { threadId, read, reply } = await open('comments')
  await at.founder.setInboxThreadState({ ...own, input: { threadId, state: 'done' } })
  asks('late', 'Eva', HOUR - 60_000)
  clock += HOUR
  await list()
  clock += HOUR
  asks('c4', 'Uwe', clock)
  await read()
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  const waiting = async () => (await at.founder.listCases({ ...own, filter: 'needs_me' })).total
  await reply('Ten a night.', 'c4')
  expect(await waiting()).toBe(1)
  await reply('Sorry, Eva!', 'late')
  expect(await waiting()).toBe(0)
})

it('lets a complaint wait in everybody’s case also of who came later, or after many others', async () => {
  const { comments } = zernio.inbox.commentedPosts[0]!
  const asks = (id: string, name: string) => {
    clock += HOUR
    const from = { name, username: name }
    comments.push({ ...comments[0]!, id, from, replies: [], createdTime: now().toISOString() })
  }
  for (let guest = 2; guest < 12; guest++) asks(`c${guest}`, `A guest of the harbour ${guest}`)
  const { threadId, read, reply } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  const waiting = async () => (await at.founder.listCases({ ...own, filter: 'needs_me' })).total
  for (let guest = 1; guest < 11; guest++) await reply('Yes.', `c${guest}`)
  expect(await waiting()).toBe(1)
  await reply('Yes.', 'c11')
  expect(await waiting()).toBe(0)
  asks('complaint', 'Eva')
  asks('praise', 'Bo')
  await read()
  await reply('Thanks!', 'praise')
  expect(await waiting()).toBe(1)
  const { caseId } = (await read()).thread
  expect(await at.founder.getCase({ caseId: caseId! })).toMatchObject({ investigation: { status: 'queued' } })
})

it('lets whoever opens a closed case again wait until they are answered, but not whom it was about', async () => {
  const { threadId, read, reply } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId, commentId: 'c1' } })
  const caseId = (await read()).thread.caseId!
  // They called each other.
  await at.founder.resolveCase({ ...own, caseId })
  clock = HOUR
  const { comments } = zernio.inbox.commentedPosts[0]!
  for (const name of ['Eva', 'Bo']) {
    const from = { name, username: name }
    comments.push({ ...comments[0]!, id: name, from, replies: [], createdTime: now().toISOString() })
  }
  await read()
  const waiting = async () => (await at.founder.listCases({ ...own, filter: 'needs_me' })).total
  expect(await waiting()).toBe(1)
  await reply('Thank you, Bo!', 'Bo')
  expect(await waiting()).toBe(1)
  await reply('Sorry, Eva!', 'Eva')
  expect(await waiting()).toBe(0)
})

it('lets nobody wait who joined a talk that was answered beneath its first comment', async () => {
  const [first] = zernio.inbox.commentedPosts[0]!.comments
  const from = { name: 'Bo', username: 'bo' }
  first!.replies = [{ ...first!, id: 'r1', from, replies: [], createdTime: now().toISOString() }]
  const { threadId, reply } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId, commentId: 'r1' } })
  await reply('Both are mended.', 'c1')
  expect((await at.founder.listCases({ ...own, filter: 'needs_me' })).total).toBe(0)
})

it('names whom an answer under a post was for, each once, and nobody who joined later', async () => {
  const { comments } = zernio.inbox.commentedPosts[0]!
  const [first] = comments
  const says = (id: string, name: string) => {
    clock += HOUR
    return { ...first!, id, from: { name, username: name }, replies: [], createdTime: now().toISOString() }
  }
  comments.push(says('c2', 'Eva'))
  const { threadId, read, reply } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  await reply('Sorry! We call you today.', 'c1')
  first!.replies!.push(says('r1', 'Per Holm'), says('r2', 'Bo'))
  const { caseId } = (await read()).thread
  const { messages } = await at.founder.getCase({ caseId: caseId! })
  const answers = messages.filter(({ author }) => author === 'support')
  expect(answers.map(({ writer }) => writer)).toEqual(['Support to Per Holm'])
})

it('can be done with again, where one was answered since and another waits in the case', async () => {
  const { comments } = zernio.inbox.commentedPosts[0]!
  const asks = (id: string, name: string) => {
    clock += HOUR
    const from = { name, username: name }
    comments.push({ ...comments[0]!, id, from, replies: [], createdTime: now().toISOString() })
  }
  asks('c2', 'Eva')
  const { threadId, read, reply } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  const isDone = () => at.founder.setInboxThreadState({ ...own, input: { threadId, state: 'done' } })
  const seen = async () => [
    (await read()).thread.state,
    (await at.founder.listCases({ ...own, filter: 'needs_me' })).total,
  ]
  await isDone()
  expect(await seen()).toEqual(['done', 0])
  asks('c3', 'Per Holm')
  asks('c4', 'Eva')
  await read()
  await reply('Ten a night.', 'c4')
  expect(await seen()).toEqual(['open', 1])
  // An agent would leave the other one unanswered, as on purpose.
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Answer' })
  const [told] = await at.agent.reports(sessionId, calls('read_social_inbox', { threadId }))
  expect(told).not.toHaveProperty('founderIsDone')
  await isDone()
  expect(await seen()).toEqual(['done', 0])
})

it('lets a complaint wait though the founder thanks everybody who left a heart', async () => {
  const { comments } = zernio.inbox.commentedPosts[0]!
  const from = { name: 'Eva', username: 'eva' }
  comments.push({ ...comments[0]!, id: 'c2', message: '❤️', from, createdTime: now().toISOString() })
  const { threadId, reply } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  await reply('Thank you all!')
  expect((await at.founder.listCases({ ...own, filter: 'needs_me' })).total).toBe(1)
})

it('lets a complaint wait on that support came back to once the founder was done with it', async () => {
  const { comments } = zernio.inbox.commentedPosts[0]!
  const { threadId, read, reply } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId, commentId: 'c1' } })
  await at.founder.setInboxThreadState({ ...own, input: { threadId, state: 'done' } })
  clock = HOUR
  beginDueRuns(at.services.store)
  await supportFinds((await read()).thread.caseId!, 'Sorry! It is mended.')
  const from = { name: 'Bo', username: 'bo' }
  comments.push({ ...comments[0]!, id: 'c2', from, replies: [], createdTime: now().toISOString() })
  await read()
  clock += HOUR
  await reply('Ten a night.', 'c2')
  expect((await at.founder.listCases({ ...own, filter: 'needs_me' })).total).toBe(1)
  const caseId = (await read()).thread.caseId!
  const next = async () => (await at.founder.getCase({ caseId })).triage!.groups![0]!.summary
  expect(await next()).toContain('Next: ')
  await reply('Sorry!', 'c1')
  expect(await next()).not.toContain('Next: ')
})

it('shows no more what support advises once the complaint was answered, though others wait under the post', async () => {
  const { comments } = zernio.inbox.commentedPosts[0]!
  const { threadId, read, reply } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId, commentId: 'c1' } })
  const from = { name: 'Bo', username: 'bo' }
  comments.push({ ...comments[0]!, id: 'c2', from, replies: [], createdTime: now().toISOString() })
  const caseId = (await read()).thread.caseId!
  clock += HOUR
  beginDueRuns(at.services.store)
  await supportFinds(caseId, 'Sorry! It is mended.')
  clock += HOUR
  await reply('Sorry! It is mended.', 'c1')
  expect((await at.founder.getCase({ caseId })).triage!.groups![0]!.summary).not.toContain('Next: ')
})

it('goes on showing what support advises about who wrote after the customer was answered', async () => {
  const { comments } = zernio.inbox.commentedPosts[0]!
  const { threadId, read, reply } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId, commentId: 'c1' } })
  await reply('Sorry! It is mended.', 'c1')
  clock = HOUR
  for (const name of ['Bo', 'Eva']) {
    const from = { name, username: name }
    comments.push({ ...comments[0]!, id: name, from, replies: [], createdTime: now().toISOString() })
  }
  const caseId = (await read()).thread.caseId!
  clock += HOUR
  beginDueRuns(at.services.store)
  await supportFinds(caseId, 'Sorry, Eva!')
  clock += HOUR
  const next = async () => (await at.founder.getCase({ caseId })).triage!.groups![0]!.summary
  await reply('Ten a night.', 'Bo')
  expect(await next()).toContain('Next: ')
  await reply('Sorry, Eva!', 'Eva')
  expect(await next()).not.toContain('Next: ')
})

it('lets nobody wait whose answer its network confirmed only by showing it', async () => {
  const { threadId, read, reply } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  zernio.faults.push({ on: 'POST /v1/inbox/comments', does: 'lost' })
  expect(await reply('Yes, two.')).toMatchObject({ status: 'unconfirmed' })
  const { caseId } = (await read()).thread
  expect((await at.founder.listCases({ ...own, filter: 'needs_me' })).total).toBe(0)
  expect(await at.founder.getCase({ caseId: caseId! })).toMatchObject({ investigation: null })
})

it('lets nobody wait whose comment was hidden', async () => {
  const { comments } = zernio.inbox.commentedPosts[0]!
  const from = { name: 'Troll', username: 'troll' }
  comments.push({ ...comments[0]!, id: 'c2', from, createdTime: now().toISOString() })
  const { threadId, read, reply } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  await reply('Yes, two.', 'c1')
  await read()
  const waiting = async () => (await at.founder.listCases({ ...own, filter: 'needs_me' })).total
  expect(await waiting()).toBe(1)
  await at.founder.hideInboxComment({ ...own, input: { threadId, commentId: 'c2' } })
  expect(await waiting()).toBe(0)
  // Mostly they come after the answer.
  clock = HOUR
  comments.push({ ...comments[0]!, id: 'c3', from, replies: [], createdTime: now().toISOString() })
  await read()
  expect(await waiting()).toBe(1)
  await at.founder.hideInboxComment({ ...own, input: { threadId, commentId: 'c3' } })
  expect(await waiting()).toBe(0)
})

it.each([
  ['hidden', 'before its case was made', 'You lost my boat!'],
  ['hidden', 'after its case was made', 'You lost my boat!'],
  ['a photo', 'without words', ''],
])('lets a complaint wait in its own case that is %s %s', async (how, when, message) => {
  zernio.inbox.commentedPosts[0]!.comments[0]!.message = message
  const { threadId, read } = await open('comments')
  const hide = () => at.founder.hideInboxComment({ ...own, input: { threadId, commentId: 'c1' } })
  if (when.startsWith('before')) await hide()
  await at.founder.makeInboxCase({ ...own, input: { threadId, commentId: 'c1' } })
  if (how === 'hidden') await hide()
  const { caseId } = (await read()).thread
  expect((await at.founder.listCases({ ...own, filter: 'needs_me' })).total).toBe(1)
  expect(await at.founder.getCase({ caseId: caseId! })).toMatchObject({ investigation: { status: 'queued' } })
})

it('lets nobody wait once who complained was answered privately, also where they then delete their comment', async () => {
  const { comments } = zernio.inbox.commentedPosts[0]!
  const from = { name: 'Bo', username: 'bo' }
  comments.push({ ...comments[0]!, id: 'c2', message: 'Beautiful!', from, createdTime: now().toISOString() })
  const { threadId, read } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId, commentId: 'c1' } })
  await at.founder.sendInboxPrivateReply({ ...own, input: { threadId, commentId: 'c1', text: 'Call us.' } })
  comments.shift()
  await read()
  expect((await at.founder.listCases({ ...own, filter: 'needs_me' })).total).toBe(0)
})

it('lets whoever only got an automatic notice wait, in the inbox and in a case', async () => {
  const { messages } = zernio.inbox.conversations[0]!
  const says = (message: string, seconds: number, direction: 'incoming' | 'outgoing' = 'outgoing') =>
    messages.push({
      ...messages[0]!,
      id: message,
      message,
      direction,
      createdAt: new Date(Date.parse(messages[0]!.createdAt) + seconds * 1000).toISOString(),
    })
  says('We will answer soon.', 2)
  const { threadId } = await open('conversation')
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  const waiting = async () => [
    (await itemOf('conversation')).waiting,
    (await at.founder.listCases({ ...own, filter: 'needs_me' })).total,
  ]
  expect(await waiting()).toEqual([true, 1])
  says('Yes, two.', 60)
  expect(await waiting()).toEqual([false, 0])
  // On the phone, a talk goes to and fro.
  says('Great, thanks!', 90, 'incoming')
  says('See you!', 93)
  expect(await waiting()).toEqual([false, 0])
})

const theirs = (text: string, seconds: number) => ({ text, seconds, direction: 'incoming' as const })
const ours = (text: string, seconds: number) => ({ text, seconds, direction: 'outgoing' as const })

it.each([
  ['while both write', [theirs('Or in August?', 40), ours('Both are free.', 43)]],
  ['with the same word', [theirs('May?', 40), ours('Yes', 50), theirs('With a dog?', 70), ours('Yes', 80)]],
  ['with photos', [theirs('How does it look?', 40), ours('', 50), ours('', 51)]],
  ['shortly, a day later', [ours('Yes.', 60), theirs('Great, thanks!', 90_000), ours('Welcome!', 90_008)]],
])('lets nobody wait whom the founder answers on the phone %s', async (_, said) => {
  const { messages } = zernio.inbox.conversations[0]!
  const begun = Date.parse(messages[0]!.createdAt)
  for (const { text: message, seconds, direction } of said) {
    const createdAt = new Date(begun + seconds * 1000).toISOString()
    messages.push({ ...messages[0]!, id: createdAt, message, direction, createdAt })
  }
  await open('conversation')
  expect((await itemOf('conversation')).waiting).toBe(false)
})

it('lets whoever asks on after a talk wait where the network says that the company is away', async () => {
  const { messages } = zernio.inbox.conversations[0]!
  const begun = Date.parse(messages[0]!.createdAt)
  const notice = 'Thanks for your message! We are away, and answer tomorrow.'
  for (const { text: message, seconds, direction } of [
    ours('Yes, two.', 60),
    theirs('And on Sunday?', 1800),
    ours(notice, 1802),
  ]) {
    const createdAt = new Date(begun + seconds * 1000).toISOString()
    messages.push({ ...messages[0]!, id: createdAt, message, direction, createdAt })
  }
  expect((await itemOf('conversation')).waiting).toBe(true)
})

it('says what a network won’t take before anyone writes', async () => {
  expect((await (await open('mention')).read()).limit).toContain('LinkedIn takes no answer to a mention')
  const { read, reply } = await open('conversation')
  expect((await read()).limit).toBeNull()
  clock = 24 * HOUR
  expect((await read()).limit).toBe(
    'Instagram takes an answer from here only within a day of their last message. In Instagram itself it can still be given.',
  )
  await expect(reply('Late')).rejects.toThrow('within a day')
})

it('keeps the founder’s draft from agents, and from an older window', async () => {
  const { threadId, read } = await open('comments')
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Answer' })
  const draft = (text: string) =>
    at.agent.reports(
      sessionId,
      calls('draft_inbox_reply', { threadId, text, commentId: 'c1', suggested: 'lead' }),
    )
  const waiting = async () =>
    (await at.founder.listNotifications({ workspaceId })).items.filter(
      item => item.kind === 'reply_pending' && !item.readAt,
    )
  await draft('There is room.')
  expect(await waiting()).toMatchObject([{ route: `/growth/inbox/${threadId}`, body: 'There is room.' }])
  const { thread } = await read()
  expect(thread).toMatchObject({ draft: { text: 'There is room.', target: 'c1' }, suggested: 'lead' })
  const save = (expectedRevision: number) =>
    at.founder.saveInboxDraft({ ...own, input: { threadId, text: 'Mine ', target: null, expectedRevision } })
  await save(thread.draftRevision)
  expect(await waiting()).toEqual([])
  await expect(save(thread.draftRevision)).rejects.toThrow('changed since')
  await expect(draft('Theirs')).rejects.toThrow('writing this reply')
  expect((await read()).thread.draft).toEqual({ text: 'Mine ', target: null })
})

it.each([
  ['read_social_inbox', { said: [{ text: expect.stringContaining('14 metre') }], cannotAnswer: null }],
  ['draft_inbox_reply', {}],
])('lets an agent use %s on a message that the list could not read', async (tool, answer) => {
  zernio.faults.push({ on: 'GET /v1/inbox/conversations/', does: 500, times: 2 })
  const { threadId } = await itemOf('conversation')
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Answer' })
  const text = 'There is room.'
  const use = (name: string) =>
    at.agent.reports(sessionId, calls(name, { threadId, ...(name === 'draft_inbox_reply' && { text }) }))
  await expect(use('draft_inbox_reply')).rejects.toThrow('Zernio has trouble')
  expect(await use(tool)).toMatchObject([answer])
  clock += 24 * HOUR
  await expect(use('draft_inbox_reply')).rejects.toThrow('only within a day')
})

it('tells an agent who waits now, whoever looked last', async () => {
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Answer' })
  const waiting = async () => {
    const [told] = await at.agent.reports(sessionId, calls('read_social_inbox', { onlyWaiting: true }))
    return (told as { kind: InboxKind }[]).map(({ kind }) => kind)
  }
  expect(await waiting()).toEqual(['conversation', 'comments'])
  // Whoever writes the brief knows where to look.
  const { text } = companySituation(at.services.store, { workspace_id: workspaceId } as ConversationRow)!
  expect(text).toContain('read_social_inbox')
  const { reply } = await open('comments')
  await reply('There is room.')
  // Its network tells the answer later.
  zernio.inbox.commentedPosts[0]!.comments.splice(1)
  expect(await waiting()).toEqual(['conversation'])
  zernio.faults.push({ on: 'GET /v1/inbox', does: 500 })
  expect(await at.agent.reports(sessionId, calls('read_social_inbox', { onlyWaiting: true }))).toMatchObject([
    { mayBeOutdated: expect.stringContaining('trouble'), threads: [{}] },
  ])
})

it('tells an agent, with who waits, whom nobody can answer any more', async () => {
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Answer' })
  const limits = async () => {
    const [told] = await at.agent.reports(sessionId, calls('read_social_inbox', { onlyWaiting: true }))
    return (told as { cannotAnswer?: string }[]).map(({ cannotAnswer }) => cannotAnswer)
  }
  expect(await limits()).toEqual([undefined, undefined])
  clock += 24 * HOUR
  expect(await limits()).toEqual([expect.stringContaining('only within a day'), undefined])
})

it('answers from no account that the founder left out, and nothing that an older window shows', async () => {
  const { threadId, read } = await open('conversation')
  const { draftRevision } = (await read()).thread
  const written = { threadId, text: 'Yes.', target: null, expectedRevision: draftRevision }
  await at.founder.saveInboxDraft({ ...own, input: { ...written, text: 'No.' } })
  await expect(at.founder.sendInboxReply({ ...own, input: written })).rejects.toThrow('changed since')
  const { connectionId, revision } = await at.founder.listSocialAccounts(own)
  await at.founder.setSocialAccounts({
    ...own,
    connectionId: connectionId!,
    expectedRevision: revision!,
    accountIds: ['li'],
  })
  const current = { ...written, expectedRevision: draftRevision + 1 }
  await expect(at.founder.sendInboxReply({ ...own, input: current })).rejects.toThrow(/account/)
  expect(messages()).toEqual([])
  // Nor does an agent name who wrote there, whom the founder finds nowhere.
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Who waits?' })
  const [told] = await at.agent.reports(sessionId, calls('read_social_inbox', {}))
  expect((told as { kind: InboxKind }[]).map(({ kind }) => kind)).toEqual(['mention'])
})

it('is done until somebody writes again', async () => {
  const { threadId, read } = await open('conversation')
  await at.founder.setInboxThreadState({ ...own, input: { threadId, state: 'done' } })
  expect((await read()).thread.state).toBe('done')
  expect((await itemOf('conversation')).waiting).toBe(false)
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Answer who was overlooked' })
  const asked = [{}, { threadId }].map(input => calls('read_social_inbox', input))
  expect(await at.agent.reports(sessionId, ...asked)).toMatchObject([
    [{ threadId, founderIsDone: true }, {}, {}],
    { founderIsDone: true },
  ])
  clock = HOUR
  const [first] = zernio.inbox.conversations[0]!.messages
  zernio.inbox.conversations[0]!.messages.push({ ...first!, id: 'm2', createdAt: now().toISOString() })
  expect((await itemOf('conversation')).waiting).toBe(true)
  expect((await read()).thread.state).toBe('open')
})

it('opens a thread that is done also for words that its network tells late', async () => {
  const { threadId } = await itemOf('comments')
  const { comments } = zernio.inbox.commentedPosts[0]!
  const late = { ...comments[0]!, id: 'c2', createdTime: now().toISOString() }
  await at.founder.setInboxThreadState({ ...own, input: { threadId, state: 'done' } })
  expect((await itemOf('comments')).waiting).toBe(false)
  comments.push(late)
  expect((await itemOf('comments')).waiting).toBe(true)
})

it('keeps a message waiting that was only read on the phone, and drops a comment that was hidden', async () => {
  const { conversations, commentedPosts } = zernio.inbox
  const [talk] = conversations
  const waits = async () => (await list()).items.filter(({ waiting }) => waiting).map(({ kind }) => kind)
  talk!.isRead = true
  expect(await waits()).toEqual(['conversation', 'comments'])
  const { threadId } = await itemOf('comments')
  await at.founder.hideInboxComment({ ...own, input: { threadId, commentId: 'c1' } })
  expect(await waits()).toEqual(['conversation'])
  // The service still tells the comment as it was.
  commentedPosts[0]!.comments[0]!.isHidden = false
  await at.founder.getInboxThread({ ...own, thread: { threadId } })
  expect(await waits()).toEqual(['conversation'])
  talk!.messages.push({
    ...talk!.messages[0]!,
    id: 'm2',
    direction: 'outgoing',
    createdAt: now().toISOString(),
  })
  expect(await waits()).toEqual([])
})

it('lets an agent’s draft go once somebody has said more, with its news', async () => {
  const { threadId, read, reply } = await open('conversation')
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Answer' })
  await at.agent.reports(sessionId, calls('draft_inbox_reply', { threadId, text: 'Yes.', suggested: 'case' }))
  const news = async () =>
    (await at.founder.listNotifications({ workspaceId })).items.filter(
      item => item.kind === 'reply_pending' && !item.readAt,
    ).length
  expect([(await read()).thread.draft?.text, await news()]).toEqual(['Yes.', 1])
  const [talk] = zernio.inbox.conversations
  talk!.messages.push({
    ...talk!.messages[0]!,
    id: 'm2',
    message: 'Found one!',
    createdAt: now().toISOString(),
  })
  expect((await itemOf('conversation')).hasDraft).toBe(false)
  expect([(await read()).thread.draft, await news()]).toEqual([null, 0])
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  expect((await read()).thread.suggested).toBeNull()
  // What an agent said of its draft alone goes with it.
  const why = 'Name the berth before you send it.'
  await at.agent.reports(sessionId, calls('draft_inbox_reply', { threadId, text: 'Good!', why }))
  expect((await read()).thread.why).toBe(why)
  await reply('Good!')
  expect((await read()).thread.why).toBeNull()
  const { draftRevision: expectedRevision } = (await read()).thread
  const input = { threadId, text: 'See you', target: null, expectedRevision }
  await at.founder.saveInboxDraft({ ...own, input })
  expect((await read()).thread.why).toBeNull()
})

it.each([['lead'], [undefined]])(
  'makes a lead of whom it is about, and not of who wrote last: %s',
  async suggested => {
    const [post] = zernio.inbox.commentedPosts
    const from = { name: 'Uwe Hahn', username: 'uwe.hahn' }
    post!.comments.push({ ...post!.comments[0]!, id: 'c2', from, createdTime: now().toISOString() })
    const { threadId, read, reply } = await open('comments')
    const { sessionId } = await at.founder.startMission({ ...own, objective: 'Answer' })
    const draft = { threadId, text: 'There is room.', commentId: 'c1', suggested }
    await at.agent.reports(sessionId, calls('draft_inbox_reply', draft))
    await reply('There is room.', 'c1')
    if (suggested) await reply('Sorry!', 'c2')
    await at.founder.attachInboxLead({ ...own, input: { threadId } })
    const { leadId } = (await read()).thread
    const { leads } = await at.founder.listSalesRecords(own)
    expect(leads.find(({ id }) => id === leadId)?.title).toBe('Per Holm')
  },
)

it('goes on feeding the case that was made of a thread, which leads back to it', async () => {
  const { threadId, read, reply } = await open('conversation')
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  const caseId = (await read()).thread.caseId!
  const record = () => at.founder.getCase({ caseId })
  expect(await record()).toMatchObject({
    source: { threadId, unavailableAt: null },
    investigation: { status: 'queued' },
  })
  expect((await at.founder.getCaseCapabilities({ ...own, caseId })).reason).toContain('in the inbox')
  await reply('Yes, two.')
  expect(await record()).toMatchObject({
    title: 'Do you have berths for a 14 metre boat in July?',
    messages: [{ author: 'customer' }, { author: 'support', content: 'Yes, two.' }],
    investigation: null,
  })
  await at.founder.resolveCase({ ...own, caseId })
  const [talk] = zernio.inbox.conversations
  clock = HOUR
  talk!.messages.push({
    ...talk!.messages[0]!,
    id: 'm2',
    message: 'And June?',
    createdAt: now().toISOString(),
  })
  await list()
  expect(await record()).toMatchObject({
    work: { state: 'open' },
    messages: [{}, {}, { content: 'And June?' }],
    investigation: { status: 'queued' },
  })
})

it('leaves the founder alone with the case of a thread that they are done with, until there is news', async () => {
  const { threadId, read } = await open('conversation')
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  const caseId = (await read()).thread.caseId!
  const waiting = async () => (await at.founder.listCases({ ...own, filter: 'needs_me' })).total
  const set = (state: 'done' | 'open') =>
    at.founder.setInboxThreadState({ ...own, input: { threadId, state } })
  expect(await waiting()).toBe(1)
  await set('done')
  // Whoever looks into it still does.
  expect([await waiting(), (await at.founder.getCase({ caseId })).investigation?.status]).toEqual([
    0,
    'queued',
  ])
  await set('open')
  expect(await waiting()).toBe(1)
  await set('done')
  clock = HOUR
  beginDueRuns(at.services.store)
  await supportFinds(caseId, 'Yes, two.')
  expect(await waiting()).toBe(1)
  await set('done')
  expect(await waiting()).toBe(0)
  const [talk] = zernio.inbox.conversations
  const createdAt = now().toISOString()
  talk!.messages.push({ ...talk!.messages[0]!, id: 'm2', message: 'And June?', createdAt })
  await list()
  expect(await waiting()).toBe(1)
})

it('spares the support agent a look at what was answered, but none that the founder asked for', async () => {
  const first = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId: first.threadId } })
  beginDueRuns(at.services.store)
  const { threadId, read, reply } = await open('conversation')
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  const caseId = (await read()).thread.caseId!
  const investigation = async () => (await at.founder.getCase({ caseId })).investigation
  expect(await investigation()).toEqual({ status: 'queued' })
  await reply('Yes, two.')
  expect(await investigation()).toBeNull()
  await at.founder.investigateCase({ ...own, caseId })
  await reply('Or three? Let me look.')
  expect(await investigation()).toEqual({ status: 'queued' })
})

async function supportOffers(caseId: string, reply: string, meanwhile?: () => Promise<unknown>) {
  await at.founder.investigateCase({ ...own, caseId })
  return supportFinds(caseId, reply, meanwhile)
}

async function supportFinds(caseId: string, reply: string, meanwhile?: () => Promise<unknown>) {
  const executionId = (await at.founder.getCase({ caseId })).investigation!.href!.split('/').at(-1)!
  await at.founder.claimRunnerWork({ executionId, deviceId: 'sample' })
  await meanwhile?.()
  const found = { summary: 'Two are free.', nextStep: 'Answer.', disposition: 'needs_reply' }
  const input = { ...found, verification: { status: 'verified' }, reply }
  const call = { executionId, callId: caseId, name: 'report_case', input }
  return (await at.founder.callRunnerTool(call)).answer
}

it('sends from the thread what the founder wrote in its case, which no answer of support replaces', async () => {
  const { threadId, read, reply } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  const caseId = (await read()).thread.caseId!
  await reply('Let me look.')
  clock = HOUR
  const record = () => at.founder.getCase({ caseId })
  const draft = { kind: 'send_reply', content: 'Yes, one.' } as const
  const expectedWorkflowRevision = (await record()).work!.revision
  await at.founder.updateCaseDraft({ ...own, caseId, expectedWorkflowRevision, draft })
  expect(await supportOffers(caseId, 'Yes, two.')).toMatchObject({ replyOffered: false })
  expect((await read()).thread.draft).toEqual({ text: 'Yes, one.', target: 'c1' })
  expect((await record()).work).not.toMatchObject({ pendingDraftEventId: null })
  clock += HOUR
  await reply('Yes, one.')
  expect((await record()).work).toMatchObject({ pendingDraftEventId: null })
  // Nor does it lie there again once somebody writes.
  clock += HOUR
  const { comments } = zernio.inbox.commentedPosts[0]!
  comments.push({ ...comments[0]!, id: 'c2', replies: [], createdTime: now().toISOString() })
  await list()
  expect(await record()).toMatchObject({ messages: [{}, {}, {}, {}], work: { pendingDraftEventId: null } })
})

it('offers no answer of support where the founder answered in the thread meanwhile', async () => {
  const { threadId, read, reply } = await open('conversation')
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  const caseId = (await read()).thread.caseId!
  await reply('Let me look.')
  expect(await supportOffers(caseId, 'Yes, two.', () => reply('Yes, three.'))).toMatchObject({
    replyOffered: false,
    replyWithheld: expect.stringContaining('answered meanwhile'),
  })
  expect((await read()).thread.draft).toBeNull()
})

it('offers no answer of support under a stranger’s comment once the customer deleted theirs', async () => {
  const { comments } = zernio.inbox.commentedPosts[0]!
  const from = { name: 'Bea', username: 'bea' }
  comments.push({ ...comments[0]!, id: 'c2', message: 'Lovely!', from, createdTime: now().toISOString() })
  const { threadId, read, reply } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId, commentId: 'c1' } })
  await reply('Let me look.', 'c1')
  const caseId = (await read()).thread.caseId!
  const offered = await supportOffers(caseId, 'Hi Per, sorry!', () => {
    comments.shift()
    return read()
  })
  expect(offered).toMatchObject({
    replyOffered: false,
    replyWithheld: expect.stringContaining('No comment of Per Holm’s is left'),
  })
  expect((await read()).thread.draft).toBeNull()
  // The founder still finds it in the case.
  expect((await at.founder.getCase({ caseId })).suggestions).toMatchObject([{ content: 'Hi Per, sorry!' }])
})

it.each([
  ['who joined since', 'c2'],
  ['who is left once they deleted theirs', undefined],
])('answers in everybody’s case whom support had read last, and not %s', async (_, target) => {
  const { comments } = zernio.inbox.commentedPosts[0]!
  const says = (id: string, name: string, message: string) => {
    const from = { name, username: name }
    comments.push({ ...comments[0]!, id, message, from, replies: [], createdTime: now().toISOString() })
  }
  says('c2', 'Rolf', 'I paid twice!')
  const { threadId, read, reply } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  for (const id of ['c1', 'c2']) await reply('Let me look.', id)
  const offered = await supportOffers((await read()).thread.caseId!, 'Hi Rolf, sorry!', () => {
    clock = HOUR
    if (!target) comments.pop()
    says('c3', 'Zoe', '❤️')
    return list()
  })
  expect(offered).toMatchObject({ replyOffered: !!target })
  expect((await read()).thread.draft?.target).toBe(target)
})

it.each([
  ['left a heart', '❤️', false],
  ['wrote what was hidden', 'Buy watches!', true],
])(
  'answers in everybody’s case whom the founder answered last, and not who %s',
  async (_, message, hidden) => {
    const { comments } = zernio.inbox.commentedPosts[0]!
    const says = (id: string, name: string, message: string) => {
      clock += HOUR
      const from = { name, username: name }
      comments.push({ ...comments[0]!, id, message, from, replies: [], createdTime: now().toISOString() })
    }
    says('c2', 'Rolf', 'I paid twice!')
    says('c3', 'Zoe', message)
    const { threadId, read, reply } = await open('comments')
    await at.founder.makeInboxCase({ ...own, input: { threadId } })
    for (const id of ['c1', 'c2']) await reply('Let me look.', id)
    if (hidden) await at.founder.hideInboxComment({ ...own, input: { threadId, commentId: 'c3' } })
    expect(await supportOffers((await read()).thread.caseId!, 'Hi Rolf, sorry!')).toMatchObject({
      replyOffered: true,
    })
    expect((await read()).thread.draft?.target).toBe('c2')
  },
)

it('offers support’s answer also where somebody else commented meanwhile', async () => {
  const { threadId, read, reply } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId, commentId: 'c1' } })
  await reply('Let me look.', 'c1')
  const { comments } = zernio.inbox.commentedPosts[0]!
  const from = { name: 'Bo', username: 'bo' }
  const offered = await supportOffers((await read()).thread.caseId!, 'Yes, two.', () => {
    clock = HOUR
    comments.push({ ...comments[0]!, id: 'c2', message: 'Nice!', from, createdTime: now().toISOString() })
    return list()
  })
  expect(offered).toMatchObject({ replyOffered: true })
  expect((await read()).thread.draft).toEqual({ text: 'Yes, two.', target: 'c1' })
})

it.each([
  [true, ['c2']],
  [false, ['c1', 'c2']],
])(
  'offers support’s answer unless the customer was answered meanwhile: %s',
  async (replyOffered, answered) => {
    const { comments } = zernio.inbox.commentedPosts[0]!
    const from = { name: 'Bo', username: 'bo' }
    comments.push({ ...comments[0]!, id: 'c2', from, createdTime: now().toISOString() })
    const { threadId, read, reply } = await open('comments')
    await at.founder.makeInboxCase({ ...own, input: { threadId, commentId: 'c1' } })
    await reply('Let me look.', 'c1')
    const offered = await supportOffers((await read()).thread.caseId!, 'Yes, two.', async () => {
      for (const id of answered) await reply(`Yes, ${id}.`, id)
    })
    expect(offered).toMatchObject({ replyOffered })
  },
)

it('answers the customer of the case, though a draft to somebody else under the post stood in the thread', async () => {
  const [post] = zernio.inbox.commentedPosts
  const from = { name: 'Uwe Hahn', username: 'uwe.hahn' }
  post!.comments.push({ ...post!.comments[0]!, id: 'c2', from, createdTime: now().toISOString() })
  const { threadId, read } = await open('comments')
  await read()
  await at.founder.makeInboxCase({ ...own, input: { threadId, commentId: 'c1' } })
  const caseId = (await read()).thread.caseId!
  const { sessionId } = await at.founder.startMission({ ...own, objective: 'Answer' })
  await at.agent.reports(
    sessionId,
    calls('draft_inbox_reply', { threadId, text: 'Thank you!', commentId: 'c2' }),
  )
  const expectedWorkflowRevision = (await at.founder.getCase({ caseId })).work!.revision
  const draft = { kind: 'send_reply', content: 'Yes, one.' } as const
  await at.founder.updateCaseDraft({ ...own, caseId, expectedWorkflowRevision, draft })
  expect((await read()).thread.draft).toEqual({ text: 'Yes, one.', target: 'c1' })
})

it.each([
  ['conversation', null],
  ['comments', 'c1'],
] as const)(
  'keeps what support offers in a %s while the network comes to show an answer from before',
  async (kind, target) => {
    const { threadId, read, reply } = await open(kind)
    await at.founder.makeInboxCase({ ...own, input: { threadId } })
    const caseId = (await read()).thread.caseId!
    await reply('Let me look.')
    const record = () => at.founder.getCase({ caseId })
    await supportOffers(caseId, 'Yes, two.')
    await list()
    expect(await record()).toMatchObject({
      messages: [{}, { content: 'Let me look.' }],
      suggestions: [{ content: 'Yes, two.' }],
    })
    // It can be sent from the thread alone.
    expect((await read()).thread.draft).toEqual({ text: 'Yes, two.', target })
    // What it may tell of was never done.
    const { conversation_id: mission_id } = at.services.store.get<{ conversation_id: string }>(
      'SELECT conversation_id FROM runs ORDER BY rowid DESC LIMIT 1',
    )!
    at.services.store.write(touch =>
      happened(at.services.store, touch, 'operation', 'notDone', {
        id: 'refund',
        workspace_id: workspaceId,
        mission_id,
      }),
    )
    expect((await read()).thread.draft).toBeNull()
  },
)

it.each([
  ['somebody else under the post', 'c2', true],
  ['the customer', 'c1', false],
])(
  'offers support’s answer to a complaint unless the founder answered it meanwhile: %s',
  async (_, answered, isOffered) => {
    const { comments } = zernio.inbox.commentedPosts[0]!
    const { threadId, read, reply } = await open('comments')
    await at.founder.makeInboxCase({ ...own, input: { threadId, commentId: 'c1' } })
    const caseId = (await read()).thread.caseId!
    clock = HOUR
    const from = { name: 'Bo', username: 'bo' }
    comments.push({ ...comments[0]!, id: 'c2', from, replies: [], createdTime: now().toISOString() })
    await read()
    clock = 2 * HOUR
    beginDueRuns(at.services.store)
    const executionId = (await at.founder.getCase({ caseId })).investigation!.href!.split('/').at(-1)!
    await at.founder.claimRunnerWork({ executionId, deviceId: 'sample' })
    await reply('Let me look.', answered)
    const found = { summary: 'Two are free.', nextStep: 'Answer.', disposition: 'needs_reply' }
    const input = { ...found, verification: { status: 'verified' }, reply: 'Yes, two.' }
    const call = { executionId, callId: caseId, name: 'report_case', input }
    expect((await at.founder.callRunnerTool(call)).answer).toMatchObject({ replyOffered: isOffered })
    expect((await read()).thread.draft).toEqual(isOffered ? { text: 'Yes, two.', target: 'c1' } : null)
    expect((await at.founder.getCase({ caseId })).suggestions).toHaveLength(isOffered ? 1 : 0)
  },
)

it('says on Home that support’s findings are from before the founder’s answer, while others under the post wait', async () => {
  const { comments } = zernio.inbox.commentedPosts[0]!
  comments.push({ ...comments[0]!, id: 'c2', from: { name: 'Bo', username: 'bo' }, replies: [] })
  const { threadId, read, reply } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  const caseId = (await read()).thread.caseId!
  clock = HOUR
  beginDueRuns(at.services.store)
  const executionId = (await at.founder.getCase({ caseId })).investigation!.href!.split('/').at(-1)!
  await at.founder.claimRunnerWork({ executionId, deviceId: 'sample' })
  const found = { kind: 'message' as const, id: 'found', content: 'An answer lies ready.' }
  await at.founder.reportRunnerTurn({ executionId, entries: [found] })
  await at.founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } })
  const told = async () => (await at.founder.listAutomations(own)).supportReviews[0]?.summary
  expect(await told()).toBe('An answer lies ready.')
  clock = 2 * HOUR
  await reply('Yes, two.', 'c1')
  expect(await told()).toBe('Before the latest answer there: An answer lies ready.')
  await reply('Yes, three.', 'c2')
  expect(await told()).toBeUndefined()
})

it('offers support’s answer under the last word of everybody whose case it is', async () => {
  const [post] = zernio.inbox.commentedPosts
  const [asked] = post!.comments
  const says = (id: string, name: string) => ({
    ...asked!,
    id,
    from: { name, username: name },
    createdTime: now().toISOString(),
  })
  post!.comments.push(says('c2', 'Eva'))
  clock = HOUR
  asked!.replies = [says('c3', 'Per Holm')]
  const { threadId, read, reply } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  for (const id of ['c2', 'c3']) await reply('Let me look.', id)
  await supportOffers((await read()).thread.caseId!, 'Yes, two.')
  expect((await read()).thread.draft).toEqual({ text: 'Yes, two.', target: 'c3' })
})

it('makes one lead and one case of a thread, and hides a comment', async () => {
  const { threadId, read } = await open('comments')
  const input = { threadId }
  for (const _ of [1, 2]) {
    await at.founder.attachInboxLead({ ...own, input })
    await at.founder.makeInboxCase({ ...own, input })
  }
  await at.founder.hideInboxComment({ ...own, input: { threadId, commentId: 'c1' } })
  const { thread, comments } = await read()
  expect(comments).toMatchObject([{ hidden: true }])
  const { leads } = await at.founder.listSalesRecords(own)
  expect(leads).toMatchObject([{ id: thread.leadId, title: 'Per Holm', source: { label: 'Instagram' } }])
  expect(await at.founder.getCase({ caseId: thread.caseId! })).toMatchObject({
    customerRef: 'Per Holm',
    messages: [{ writer: 'Per Holm', content: 'Is there room for two boats side by side?' }],
  })
})

it('makes a case also where a network tells a comment twice', async () => {
  const [post] = zernio.inbox.commentedPosts
  const [asked] = post!.comments
  // Once by itself, and once beneath the one that it answers.
  const reply = { ...asked!, id: 'c2', message: 'Anybody?' }
  post!.comments = [{ ...asked!, replies: [reply] }, reply]
  const { threadId, read } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  const { messages } = await at.founder.getCase({ caseId: (await read()).thread.caseId! })
  expect(messages).toHaveLength(2)
})

it('hears a comment that its network tells only after a later answer', async () => {
  const { read, reply } = await open('comments')
  await reply('Yes.', 'c1')
  expect((await itemOf('comments')).waiting).toBe(false)
  const [post] = zernio.inbox.commentedPosts
  const [asked] = post!.comments
  const createdAt = new Date(Date.parse(asked!.createdTime) + 1000).toISOString()
  clock = HOUR
  post!.comments.push({
    ...asked!,
    id: 'c2',
    message: 'The crane is broken!',
    createdTime: createdAt,
    replies: [],
  })
  expect((await itemOf('comments')).waiting).toBe(true)
  expect((await read()).thread.state).toBe('open')
})

it.each([
  ['the list shows it', false],
  ['the list tells only that something is unread', true],
])('hears a message that its network delivers after a later answer, where %s', async (_, isLast) => {
  const { read, reply } = await open('conversation')
  const [talk] = zernio.inbox.conversations
  const [asked] = talk!.messages
  const writes = (message: string) => {
    const createdAt = new Date(Date.parse(asked!.createdAt) + 1000).toISOString()
    const late = { ...asked!, id: message, message, createdAt }
    if (isLast) talk!.messages.splice(1, 0, late)
    else talk!.messages.push(late)
  }
  await reply('Yes.')
  expect((await itemOf('conversation')).waiting).toBe(false)
  // Nobody looked while the answer was new.
  clock = HOUR
  talk!.unreadCount = 1
  writes('And a crane?')
  expect(await itemOf('conversation')).toMatchObject({ waiting: true, preview: 'And a crane?' })
  expect((await read()).thread.state).toBe('open')
  clock += HOUR
  talk!.unreadCount = 2
  writes('Hello?')
  expect(await itemOf('conversation')).toMatchObject({ waiting: true, preview: 'Hello?' })
  clock += HOUR
  await reply('A crane, too.')
  expect((await itemOf('conversation')).waiting).toBe(false)
})

it('lets who complained wait though the founder says something to everybody, and nobody who only left a heart', async () => {
  const [post] = zernio.inbox.commentedPosts
  const [asked] = post!.comments
  const says = (id: string, message: string, from: object) =>
    post!.comments.push({ ...asked!, id, message, from: from as never, createdTime: now().toISOString() })
  const { threadId, read, reply } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId, commentId: 'c1' } })
  const { caseId } = (await read()).thread
  const waits = async () => {
    await read()
    const { investigation } = await at.founder.getCase({ caseId: caseId! })
    return [(await at.founder.listCases({ ...own, filter: 'needs_me' })).total, investigation?.status]
  }
  clock += HOUR
  says('own', 'Tickets are in our shop now!', { name: 'Havn', username: 'havn', isOwner: true })
  expect(await waits()).toEqual([1, 'queued'])
  says('c2', 'A lemon one?', { name: 'Max', username: 'max' })
  await read()
  await reply('Yes, in May!')
  expect(await waits()).toEqual([1, 'queued'])
  for (const id of ['c1', 'c2']) await reply('Sorry, and yes.', id)
  says('c3', '❤️', { name: 'Eva', username: 'eva' })
  expect(await waits()).toEqual([0, undefined])
})

it('names in a case who complains, not who commented last', async () => {
  const [post] = zernio.inbox.commentedPosts
  const [asked] = post!.comments
  const from = { ...asked!.from, name: 'Eva', username: 'eva' }
  post!.comments.push({ ...asked!, id: 'c2', message: 'Nice!', from, replies: [] })
  const { threadId, read } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId, commentId: 'c1' } })
  expect(await at.founder.getCase({ caseId: (await read()).thread.caseId! })).toMatchObject({
    customerRef: 'Per Holm',
    title: 'Is there room for two boats side by side?',
  })
})

it('tells support who reads its answer under a post, and how to answer somebody else there', async () => {
  const [post] = zernio.inbox.commentedPosts
  const { threadId, read } = await open('comments')
  await at.founder.makeInboxCase({ ...own, input: { threadId, commentId: 'c1' } })
  beginDueRuns(at.services.store)
  const caseId = (await read()).thread.caseId!
  const executionId = (await at.founder.getCase({ caseId })).investigation!.href!.split('/').at(-1)!
  const talk = at.services.store.get<ConversationRow>(
    'SELECT c.* FROM conversations c JOIN runs r ON r.conversation_id = c.id WHERE r.id = ?',
    executionId,
  )!
  const told = () => caseSituation(at.services.store, talk)!.text
  expect(told()).not.toContain('commentId')
  expect(told()).toContain('Everybody can read your reply')
  const from = { name: 'Eva', username: 'eva' }
  post!.comments.push({
    ...post!.comments[0]!,
    id: 'c2',
    from,
    replies: [],
    createdTime: now().toISOString(),
  })
  await list()
  await read()
  expect(told()).toContain('with draft_inbox_reply and their commentId')
})

it('tells the brief and support whose case nobody can answer any more', async () => {
  const { threadId, read } = await open('conversation')
  await at.founder.makeInboxCase({ ...own, input: { threadId } })
  const caseId = (await read()).thread.caseId!
  beginDueRuns(at.services.store)
  const executionId = (await at.founder.getCase({ caseId })).investigation!.href!.split('/').at(-1)!
  await at.founder.claimRunnerWork({ executionId, deviceId: 'sample' })
  await at.founder.answerRunnerWork({ executionId, outcome: { kind: 'completed' } })
  const told = () =>
    companySituation(at.services.store, { workspace_id: workspaceId } as ConversationRow)!.text.match(
      /a customer’s case.*/,
    )?.[0]
  expect(told()).not.toContain('within a day')
  clock = 25 * HOUR
  expect(told()).toContain('within a day')
  expect(await supportOffers(caseId, 'Yes, two.')).toMatchObject({
    replyOffered: false,
    replyWithheld: expect.stringContaining('within a day'),
  })
})
