// Keys are withdrawn, services are away, and laptops sleep: what founders hear of it, and how all goes on.
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { companySituation } from '../automations/situation/company-situation.ts'
import { importNews } from '../cases/keep-cases-current.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import { startCompanyDatabase } from '../testing/company-database.ts'
import { CREDIT_MARINA } from '../testing/company-tool-server.ts'
import { startFal } from '../testing/fal-stand-in.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { startLinear } from '../testing/linear-stand-in.ts'
import { startMailbox } from '../testing/mailbox/stand-in.ts'
import type { Fault } from '../testing/outside-service.ts'
import { startPosthog } from '../testing/posthog-stand-in.ts'
import { startSupportDesk } from '../testing/support-tool-server.ts'
import { startToolServer } from '../testing/tool-server.ts'
import { startZernio } from '../testing/zernio/stand-in.ts'
import { FAL } from './fal/ask-fal.ts'
import { checkConnections } from './keep-checked.ts'
import { CONTRACT } from './tool-server/catalog.ts'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** The way to a service, which can be shut. */
async function wayTo(address: string) {
  const { hostname, port } = new URL(address)
  const sockets = new Set<Socket>()
  const way = { isShut: false }
  const server = createServer(near => {
    near.on('error', () => {})
    if (way.isShut) return near.destroy()
    const far = connect(Number(port), hostname)
    for (const socket of [near, far]) sockets.add(socket.on('error', () => {}))
    near.pipe(far).pipe(near)
    near.on('close', () => far.destroy())
  })
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  const own = new URL(address)
  own.port = String((server.address() as AddressInfo).port)
  return Object.assign(way, {
    address: own.href.replace(/\/$/, ''),
    shut() {
      way.isShut = true
      for (const socket of sockets) socket.destroy()
    },
    close() {
      for (const socket of sockets) socket.destroy()
      server.close()
    },
  })
}

async function startServices() {
  const [fal, linear, posthog, zernio, desk, mailbox, database] = await Promise.all([
    startFal(),
    startLinear('lin_key'),
    startPosthog([]),
    startZernio(),
    startSupportDesk(),
    startMailbox({ now: () => new Date(clock) }),
    startCompanyDatabase(),
  ])
  const all = { fal, linear, posthog, zernio, desk, mailbox, database }
  const ways = {
    fal: await wayTo(fal.address),
    linear: await wayTo(linear.address),
    posthog: await wayTo(posthog.address),
    zernio: await wayTo(zernio.address),
    'company-mcp': await wayTo(desk.url),
    gmail: await wayTo(mailbox.gmail.inbox),
    postgres: await wayTo(database.address),
  }
  return {
    ...all,
    ways,
    close: () => Promise.all([...Object.values(all), ...Object.values(ways)].map(one => one.close())),
  }
}

let clock = Date.parse('2026-03-02T08:00:00Z')
let services: Awaited<ReturnType<typeof startServices>>
let at: FounderAtWork
let own: { workspaceSlug: string }
let place: { workspaceId: string }
beforeAll(async () => {
  services = await startServices()
  const { ways, mailbox } = services
  const fal = ways.fal.address
  at = await founderAtWork({
    clocks: false,
    now: () => new Date(clock),
    fal: { ...FAL, queue: fal, rest: fal, api: fal },
    linearAddress: ways.linear.address,
    zernioAddress: ways.zernio.address,
    gmail: { outbox: mailbox.gmail.outbox, inbox: ways.gmail.address },
  })
})
afterAll(async () => {
  await at.close()
  await services.close()
})

beforeEach(async () => {
  services.mailbox.empty()
  at.services.store.write(() => at.services.store.run('DELETE FROM connections'))
  const { id, slug } = await at.founder.createWorkspace({ name: 'Harbour', timezone: 'UTC' })
  own = { workspaceSlug: slug }
  place = { workspaceId: id }
})

type Kind = keyof (typeof services)['ways']
const connectTo: Record<Kind, () => Promise<unknown>> = {
  fal: () => at.founder.saveFalConnection({ ...place, key: services.fal.state.key }),
  linear: () => at.founder.saveLinearConnection({ ...place, key: services.linear.state.key }),
  posthog: () =>
    at.founder.savePosthogConnection({
      ...place,
      host: services.ways.posthog.address,
      projectId: 7,
      key: services.posthog.state.key,
    }),
  zernio: () => at.founder.saveZernioConnection({ ...place, key: services.zernio.key }),
  'company-mcp': () =>
    at.founder.saveCompanyMcpConnection({
      ...place,
      url: services.ways['company-mcp'].address,
      token: services.desk.token,
    }),
  async gmail() {
    await at.founder.saveGmailConnection({ ...place, email: 'ada@harbour.example', password: 'abcd' })
    await at.founder.configureCxConnection({ ...own, configuration: { source: 'gmail', paused: false } })
  },
  postgres: () =>
    at.founder.savePostgresConnection({
      ...place,
      label: 'Harbour',
      address: services.ways.postgres.address,
    }),
}
const KINDS = Object.keys(connectTo) as Kind[]

/** As the clocks do each minute, or rarely where nothing would happen between. */
async function pass(time: number, step = MINUTE) {
  for (const end = clock + time; clock < end; ) {
    clock += step
    await importNews(at.services)
    await checkConnections(at.services)
  }
}
const troubles = async () => (await at.founder.listTroubles(own)).map(({ title }) => title)
const bell = async () => (await at.founder.listNotifications(place)).unreadCount

it.each(KINDS)(
  'names %s for as long as it is away, but not for a moment, and goes on by itself',
  async kind => {
    await connectTo[kind]()
    const way = services.ways[kind]
    await pass(DAY, DAY)
    expect(await troubles()).toEqual([])
    way.shut()
    // A laptop that was opened now and then, each time before its network was back.
    await pass(DAY, 12 * HOUR)
    await pass(9 * MINUTE, 9 * MINUTE)
    expect(await troubles()).toEqual([])
    await pass(27 * MINUTE, 9 * MINUTE)
    expect(await troubles()).toEqual([expect.stringContaining('can’t be used now')])
    await pass(12 * DAY, 6 * DAY)
    expect(await troubles()).toHaveLength(1)
    way.isShut = false
    await pass(5 * MINUTE)
    expect(await troubles()).toEqual([])
    expect(await bell()).toBe(0)
  },
)

it('tells once of all that a train without a network keeps from answering', async () => {
  const kinds = ['fal', 'linear', 'posthog'] as const
  for (const kind of kinds) await connectTo[kind]()
  for (const kind of kinds) services.ways[kind].shut()
  await pass(DAY, DAY)
  await pass(30 * MINUTE)
  expect(await troubles()).toEqual(['fal, Linear, and PostHog can’t be used now'])
  for (const kind of kinds) services.ways[kind].isShut = false
  await pass(3 * MINUTE)
  expect(await troubles()).toEqual([])
})

const refuses: Record<Exclude<Kind, 'postgres'>, () => () => void> = {
  fal: () => otherKey(services.fal.state),
  linear: () => otherKey(services.linear.state),
  posthog: () => otherKey(services.posthog.state),
  zernio: () => always(services.zernio.faults, 401),
  'company-mcp': () => always(services.desk.faults, 401),
  gmail: () => {
    const { faults } = services.mailbox
    faults.push(...Array(9).fill(WRONG_PASSWORD))
    return () => void faults.splice(0)
  },
}
const WRONG_PASSWORD = {
  on: /^LOGIN/,
  says: () => ['TAG NO [AUTHENTICATIONFAILED] Invalid credentials'],
}
function otherKey(state: { key: string }) {
  const { key } = state
  state.key = 'another'
  return () => void Object.assign(state, { key })
}
function always(faults: Fault[], does: number) {
  faults.push(...['GET', 'POST'].map(on => ({ on, does })))
  return () => void faults.splice(0)
}

it.each(Object.keys(refuses) as (keyof typeof refuses)[])(
  'tells within a minute that %s withdrew its key, on Home, in the bell and to who writes the brief',
  async kind => {
    await connectTo[kind]()
    const accept = refuses[kind]()
    await pass(DAY, DAY)
    await pass(MINUTE)
    expect(await troubles()).toEqual([expect.stringContaining('no longer lets Quorvane in')])
    expect(await bell()).toBe(1)
    const conversation = { workspace_id: place.workspaceId } as ConversationRow
    expect(companySituation(at.services.store, conversation)?.text).toContain('no longer lets Quorvane in')
    await pass(3 * HOUR, HOUR)
    expect(await bell()).toBe(1)
    accept()
    await connectTo[kind]()
    expect([await troubles(), await bell()]).toEqual([[], 0])
  },
)

it('takes no key for withdrawn that is refused for once', async () => {
  await connectTo.gmail()
  await connectTo.zernio()
  services.mailbox.faults.push(WRONG_PASSWORD)
  services.zernio.faults.push({ on: 'GET', does: 401, times: 1 })
  await pass(DAY, DAY)
  await pass(3 * MINUTE)
  expect([await troubles(), await bell()]).toEqual([[], 0])
  services.mailbox.write({ from: 'ann@example.com', text: 'Is a berth free?' })
  await pass(MINUTE)
  expect((await at.founder.listCases({ ...own, filter: 'open' })).items).toHaveLength(1)
})

it('tells once of a withdrawn password, also where the network goes and comes', async () => {
  await connectTo.gmail()
  const accept = refuses.gmail()
  await pass(3 * MINUTE)
  services.ways.gmail.shut()
  await pass(2 * DAY, DAY)
  services.ways.gmail.isShut = false
  await pass(DAY, HOUR)
  expect([await troubles(), await bell()]).toEqual([['Gmail no longer lets Quorvane in'], 1])
  accept()
  await pass(DAY, HOUR)
  expect([await troubles(), await bell()]).toEqual([[], 0])
})

it('tells of a mailbox that lets Quorvane in and can’t be read, and signs in there no more often for that', async () => {
  await connectTo.gmail()
  const { faults, commands } = services.mailbox
  faults.push(...Array(200).fill({ on: /SEARCH/, says: () => ['TAG NO [CANNOT] Damaged'] }))
  commands.length = 0
  await pass(HOUR)
  faults.length = 0
  expect(await troubles()).toEqual(['What customers write to ada@harbour.example doesn’t come in'])
  expect(commands.filter(one => one.startsWith('LOGIN')).length).toBeLessThanOrEqual(60)
  await pass(MINUTE)
  expect(await troubles()).toEqual([])
})

it('holds nobody back from what was only away', async () => {
  await connectTo.gmail()
  services.mailbox.write({ from: 'ann@example.com', text: 'Is a berth free?' })
  await pass(2 * MINUTE)
  const { id: caseId } = (await at.founder.listCases({ ...own, filter: 'open' })).items[0]!
  services.ways.gmail.shut()
  await pass(HOUR, 5 * MINUTE)
  expect(await troubles()).toHaveLength(1)
  services.ways.gmail.isShut = false
  expect(await at.founder.getCase({ caseId })).toMatchObject({ source: { unavailableAt: null } })
  expect(await at.founder.getCaseCapabilities({ ...own, caseId })).toMatchObject({ available: true })
  expect(await at.founder.getCxConnection(own)).toMatchObject({ status: 'Active' })
  expect((await at.founder.listSalesRecords(own)).emailCapability).toMatchObject({ sendAvailable: true })
})

it('looks at a healthy tool server but once an hour, in whatever order it lists its tools, without a word', async () => {
  const inputSchema = { type: 'object' as const }
  const tools = [CREDIT_MARINA, { ...CREDIT_MARINA, key: 'fine_marina' }].map(contract => ({
    name: contract.key,
    inputSchema,
    _meta: { [CONTRACT]: contract },
  }))
  let looks = 0
  const server = await startToolServer({
    tools: () => (looks++ % 2 ? tools : [...tools].reverse()),
    answer: async () => ({}),
  })
  await at.founder.saveCompanyMcpConnection({ ...place, url: server.url, token: server.token })
  looks = 0
  const { changes } = at.services.store
  const before = changes.latest(place.workspaceId)
  await pass(3 * HOUR)
  expect(looks).toBe(3)
  // An open window would read all again, also the inbox, and each look into that of X costs money.
  expect(changes.after(place.workspaceId, before)).toEqual([])
  await server.close()
})

it('hears within a minute from who uses a connection that its key is refused, or works again', async () => {
  await connectTo.zernio()
  const { connectionId } = await at.founder.listSocialAccounts(own)
  const accept = refuses.zernio()
  const use = () => at.founder.refreshSocialAccounts({ ...own, connectionId: connectionId! })
  await expect(use()).rejects.toThrow('does not accept')
  await pass(MINUTE)
  expect(await troubles()).toEqual(['Zernio no longer lets Quorvane in'])
  accept()
  await use()
  await pass(MINUTE)
  expect(await troubles()).toEqual([])
})

it('brings in once what customers wrote while nobody could read it', async () => {
  await connectTo.gmail()
  await connectTo['company-mcp']()
  await pass(2 * MINUTE)
  const { gmail, 'company-mcp': server } = services.ways
  for (const way of [gmail, server]) way.shut()
  services.mailbox.write({ from: 'ann@example.com', text: 'Is a berth free?' })
  services.desk.writes('ida', 'Where is my berth?')
  await pass(14 * DAY, 7 * DAY)
  for (const way of [gmail, server]) way.isShut = false
  await pass(5 * MINUTE)
  const { items } = await at.founder.listCases({ ...own, filter: 'open' })
  expect(items.map(({ customerRef }) => customerRef).sort()).toEqual(['Ida Krogh', 'ann@example.com'])
  expect(await troubles()).toEqual([])
})
