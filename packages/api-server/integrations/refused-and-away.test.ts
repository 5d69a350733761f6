// Keys are withdrawn, services are away, and laptops sleep: what founders hear of it, and how all goes on.
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import { companySituation } from '../automations/situation/company-situation.ts'
import { importNews } from '../cases/keep-cases-current.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import { startCompanyDatabase } from '../testing/company-database.ts'
import { startFal } from '../testing/fal-stand-in.ts'
import { type FounderAtWork, founderAtWork } from '../testing/founder-at-work.ts'
import { startLinear } from '../testing/linear-stand-in.ts'
import { startMailbox } from '../testing/mailbox/stand-in.ts'
import type { Fault } from '../testing/outside-service.ts'
import { startPosthog } from '../testing/posthog-stand-in.ts'
import { startSupportDesk } from '../testing/support-tool-server.ts'
import { startZernio } from '../testing/zernio/stand-in.ts'
import { FAL } from './fal/ask-fal.ts'
import { checkConnections } from './keep-checked.ts'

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
    const says = () => ['TAG NO [AUTHENTICATIONFAILED] Invalid credentials']
    services.mailbox.faults.push({ on: /^LOGIN/, says })
    return () => {}
  },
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
  'tells at once that %s withdrew its key, on Home, in the bell and to who writes the brief',
  async kind => {
    await connectTo[kind]()
    const accept = refuses[kind]()
    await pass(DAY, DAY)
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
