// A tool server as engineers first write it: what is wrong is named to them, and no customer gets lost by it.
import { afterEach, beforeEach, expect, it } from 'vitest'
import { SUPPORT } from '../integrations/tool-server/support-tools.ts'
import { founderAtWork } from '../testing/founder-at-work.ts'
import { startToolServer } from '../testing/tool-server.ts'

const message = { id: 'm', author: 'customer', content: 'Is a berth free?', at: '2026-01-05T09:00:00Z' }
const berth = { id: 'berth', messages: [message] }
const odd = { id: 'odd', messages: [{ ...message, at: '5 Jan 2026' }] }

let offers: Record<string, unknown>
let answer: (given: Record<string, unknown>) => Promise<unknown>
let asked: Record<string, unknown>[]
let at: Awaited<ReturnType<typeof founderAtWork>>
let desk: Awaited<ReturnType<typeof startToolServer>>
beforeEach(async () => {
  offers = { list: { does: 'list' } }
  asked = []
  desk = await startToolServer({
    tools: () =>
      Object.entries(offers).map(([name, offer]) => ({
        name,
        inputSchema: { type: 'object' },
        _meta: { [SUPPORT]: offer },
      })),
    answer(_, given) {
      asked.push(given)
      return answer(given)
    },
  })
  at = await founderAtWork({ clocks: false })
})
afterEach(() => Promise.all([at.close(), desk.close()]))

const place = () => ({ workspaceId: at.workspace.id })
const connect = () => at.founder.saveCompanyMcpConnection({ ...place(), url: desk.url, token: desk.token })
const faults = async () => (await at.founder.getCompanyMcpConnection(place()))!.lastCheck.faults

it('brings in all conversations but the odd one, and that one once it can be read', async () => {
  answer = async ({ cursor, conversation }) => {
    if (conversation) return { conversations: [odd] }
    return cursor ? { conversations: [], cursor } : { conversations: [odd, berth], cursor: '2' }
  }
  const { id: connectionId } = await connect()
  const sync = () => at.founder.syncCxConnection({ workspaceSlug: at.workspaceSlug, connectionId })
  const fault = {
    tool: 'list',
    conversation: 'odd',
    fault: 'odd.messages.0.at: must be a time such as 2026-01-05T09:00:00Z',
  }
  expect(await sync()).toMatchObject({ imported: 1 })
  expect(await faults()).toEqual([fault])
  expect(await sync()).toMatchObject({ imported: 0 })
  await at.founder.checkCompanyMcpConnection(place())
  await connect()
  expect(await faults()).toEqual([fault])
  odd.messages = [message]
  expect(await sync()).toMatchObject({ imported: 1 })
  expect(await faults()).toEqual([])
  asked = []
  await sync()
  expect(asked).toEqual([{ cursor: '2' }])
})

it('tells who is the customer, or that nobody is', async () => {
  const by = (id: string, ...authors: string[]) => ({
    ...odd,
    id,
    messages: authors.map((author, at) => ({ ...message, id: `${id} ${at}`, author })),
  })
  answer = async ({ conversation }) => ({
    conversations: conversation ? [] : [by('a', 'Customer', 'Maria'), by('b', 'user', 'support')],
  })
  const { id: connectionId } = await connect()
  await at.founder.syncCxConnection({ workspaceSlug: at.workspaceSlug, connectionId })
  expect(await faults()).toMatchObject([
    { fault: 'b.messages.0.author: must be customer, or support for your own people' },
  ])
  const { items } = await at.founder.listCases({ workspaceSlug: at.workspaceSlug, filter: 'open' })
  const { id: caseId } = items.find(({ sources }) => sources[0]!.messages.length === 2)!
  expect((await at.founder.getCase({ caseId })).messages).toMatchObject([
    { author: 'customer' },
    { author: 'Maria' },
  ])
})

it('brings in what the company’s own people wrote first, under whatever names, and tells of it', async () => {
  const messages = [{ ...message, author: 'Maria' }]
  const many = Array.from({ length: 60 }, (_, index) => ({ ...odd, id: `offer ${index}`, messages }))
  answer = async ({ cursor, conversation }) =>
    conversation ? { conversations: [] } : { conversations: cursor ? [berth] : many, cursor: '2' }
  const { id: connectionId } = await connect()
  const sync = () => at.founder.syncCxConnection({ workspaceSlug: at.workspaceSlug, connectionId })
  expect(await sync()).toMatchObject({ imported: 60 })
  expect((await faults())[0]?.fault).toContain('must be customer')
  expect(await sync()).toMatchObject({ imported: 1 })
})

it('goes no further while it could not remember all that it can’t read', async () => {
  const many = Array.from({ length: 60 }, (_, index) => ({ ...odd, id: `odd ${index}`, messages: [{}] }))
  answer = async ({ cursor }) => ({ conversations: cursor ? [] : many, cursor: '2' })
  const { id: connectionId } = await connect()
  const sync = () => at.founder.syncCxConnection({ workspaceSlug: at.workspaceSlug, connectionId })
  for (let times = 0; times < 5; times++)
    await expect(sync()).rejects.toThrow('60 conversations, such as odd 0.messages.0.id')
  const troubles = () => at.founder.listTroubles({ workspaceSlug: at.workspaceSlug })
  expect(await troubles()).toMatchObject([{ detail: expect.stringContaining('60 conversations') }])
  for (const one of many) one.messages = [message]
  expect(await sync()).toMatchObject({ imported: 60 })
  expect([await faults(), await troubles()]).toEqual([[], []])
})

it('names what is wrong with an offer', async () => {
  offers = {
    all: { does: 'lists' },
    answer: { does: 'reply' },
    again: { does: 'reply' },
    set: { does: 'set_status', statuses: [{ value: 'new', category: 'fresh' }] },
  }
  const { lastCheck } = await connect()
  expect(lastCheck).toMatchObject({ capabilities: [] })
  expect(lastCheck.faults).toEqual([
    { tool: 'all', fault: 'does: must be list, reply or set_status' },
    { tool: 'again', fault: 'does: another tool does reply already' },
    { tool: 'set', fault: 'new.category: must be open, pending or closed' },
    { tool: 'answer', fault: 'does: no tool does list, which the others need' },
  ])
})

it.each<[string, () => Promise<unknown>, string]>([
  [
    'was refused, without the token',
    () => Promise.reject(new Error(`No such table for ${desk.token}`)),
    'No such table for …”',
  ],
  ['answered too much', async () => 'x'.repeat(5_000_000), 'more than Quorvane reads'],
])('passes on why a call %s', async (_why, given, words) => {
  answer = given
  const { id: connectionId } = await connect()
  const sync = at.founder.syncCxConnection({ workspaceSlug: at.workspaceSlug, connectionId })
  await expect(sync).rejects.toThrow(words)
  expect(await faults()).toMatchObject([{ tool: 'list', fault: expect.stringContaining(words) }])
})
