/*
 * Tries the streams end to end: a client subscribes, records are written by calls or directly in
 * the store, and what arrives is collected and compared. The tests share one server and one
 * founder, so changes of earlier tests still lie in the workspace when later ones run. Since items
 * come in at their own time, the tests wait with until before they compare.
 */
import { afterAll, beforeAll, expect, it } from 'vitest'
import { caller } from '../testing/fill-workspace.ts'
import { type Client, connect, startTestServer, type TestServer, until } from '../testing/test-server.ts'
import type { WorkspaceChange } from './records.ts'

let server: TestServer
let founder: Awaited<ReturnType<TestServer['founder']>>

beforeAll(async () => {
  server = await startTestServer()
  founder = await server.founder('ada@example.com')
})
afterAll(() => server.close())

/**
 * How the client receives a tracked item: the id to resume from beside the data.
 */
type Item = { id: string; data: WorkspaceChange }

/** Opens the stream after an event, as a client does that comes back. */
function listen(client: Client, workspaceSlug: string, lastEventId?: string) {
  const items: Item[] = []
  const { unsubscribe } = client.onWorkspaceUpdate.subscribe(
    { workspaceSlug, lastEventId },
    { onData: item => items.push(item as Item) },
  )
  return { items, unsubscribe }
}

/**
 * Leaves out the connected item and whatever else is written along the way, so that only artifacts
 * are compared.
 */
const changed = (items: Item[]) =>
  items.filter(item => item.data.entity === 'artifact').map(item => item.data.id)

// Twelve rounds of four writes make 48 artifacts. Each round drops the connection and the next
// resumes from the last id received, so every artifact must be heard exactly once over all rounds.
it('misses no change and repeats none, whenever the connection drops', async () => {
  const { client, workspaceSlug } = founder
  const made: string[] = []
  const heard: (string | null)[] = []
  const write = async () => {
    const input = { workspaceSlug, title: `${made.length}`, content: '', type: 'document' as const, tags: [] }
    made.push((await client.createArtifact.mutate(input)).artifactId)
  }
  let lastEventId: string | undefined
  for (let drops = 0; drops < 12; drops++) {
    const stream = listen(client, workspaceSlug, lastEventId)
    // The first stream has no id to resume from and starts at the newest change. Writing before
    // its connected item arrives could put changes ahead of that start, and they would never be
    // heard.
    if (!lastEventId) await until(() => stream.items.length)
    // The connection ends in the middle of a burst; the rest is written while nobody listens.
    const burst = [write(), write(), write()]
    // Drops at the first real change. In later rounds that may be one written while nobody
    // listened, so the drop can come before the new burst has landed.
    await until(() => stream.items.some(item => item.data.entity !== 'connected'))
    stream.unsubscribe()
    // A copy, so that an item arriving after the drop isn't counted here. It lies after
    // lastEventId and comes again in the next round.
    const taken = [...stream.items]
    lastEventId = taken.at(-1)!.id
    heard.push(...changed(taken))
    await Promise.all(burst)
    await write()
  }
  const last = listen(client, workspaceSlug, lastEventId)
  // Only waits until enough ids have come in. That none is missing and none doubled shows in the
  // comparison of the sorted lists, where one id too many fails as well.
  await until(() => heard.length + changed(last.items).length >= made.length)
  last.unsubscribe()
  expect([...heard, ...changed(last.items)].sort()).toEqual([...made].sort())
})

// The four ids stand for a number of another workspace, a number far beyond the newest change,
// text without a number, and a number without its workspace.
it('says resync for an event that it no longer holds, or that is of another workspace', async () => {
  const { client, workspaceSlug, workspace } = founder
  const other = await client.createWorkspace.mutate({ name: 'Other', timezone: 'UTC' })
  for (const lastEventId of [`1.${other.id}`, `999999.${workspace.id}`, 'nonsense', '1']) {
    const stream = listen(client, workspaceSlug, lastEventId)
    await until(() => stream.items.length)
    stream.unsubscribe()
    expect(stream.items[0]!.data.entity).toBe('resync')
  }
})

// Calls the procedure within the process instead of through a client, since here the test decides
// when the next item is pulled. While it doesn't ask, the stream stands still and falls behind.
it('says resync to a listener that slept for longer than changes are kept', async () => {
  const { services } = server.server
  const ending = new AbortController()
  const stream = await caller(services, 'ada@example.com', ending.signal).onWorkspaceUpdate({
    workspaceSlug: founder.workspaceSlug,
  })
  const items = stream[Symbol.asyncIterator]()
  // Without a client in between, a tracked item is still a tuple of id and data, hence the index
  // 1.
  const next = async () => ((await items.next()).value as unknown as [string, WorkspaceChange])[1].entity
  expect(await next()).toBe('connected')
  // More changes in one write than are held for a listener that is behind, so what it missed can
  // no longer be told one by one.
  services.store.write(touch => {
    for (let count = 0; count < 6000; count++)
      touch({ workspaceId: founder.workspace.id, entity: 'artifact' })
  })
  expect(await next()).toBe('resync')
  // After the resync the stream goes on: a new change arrives as itself, not as a second resync.
  services.store.write(touch => touch({ workspaceId: founder.workspace.id, entity: 'notification' }))
  expect(await next()).toBe('notification')
  ending.abort()
})

it('signals a room and the notifications, each only for its own', async () => {
  const { client, workspaceSlug, workspace } = founder
  const start = async () => {
    const { sessionId } = await client.startMission.mutate({ workspaceSlug, objective: 'Anything' })
    // Waits for the run to finish, or its own changes could still arrive later and raise the
    // counts.
    await until(async () => (await client.getMission.query({ sessionId })).run?.finishedAt)
    return sessionId
  }
  const [watched, other] = [await start(), await start()]
  const heard = { room: 0, news: 0 }
  let started = 0
  const onStarted = () => started++
  const room = client.onMissionUpdate.subscribe(
    { sessionId: watched },
    { onStarted, onData: () => heard.room++ },
  )
  const news = client.onNotifications.subscribe(
    { workspaceIds: [workspace.id] },
    { onStarted, onData: () => heard.news++ },
  )
  // Both streams start at the newest change, so a write before they have started would go unheard.
  await until(() => started === 2)
  // The other mission is changed first: were it signalled to the room too, the count could go
  // beyond 1.
  await client.setMissionEffort.mutate({ sessionId: other, effort: 'low' })
  await client.setMissionEffort.mutate({ sessionId: watched, effort: 'low' })
  await until(() => heard.room)
  expect(heard).toEqual({ room: 1, news: 0 })
  await client.markAllNotificationsRead.mutate({ workspaceId: workspace.id })
  await until(() => heard.news)
  expect(heard).toEqual({ room: 1, news: 1 })
  room.unsubscribe()
  news.unsubscribe()
})

it('tells once of what changes many times together', async () => {
  const { services } = server.server
  const { client, workspaceSlug, workspace } = founder
  const { items, unsubscribe } = listen(client, workspaceSlug)
  await until(() => items.length)
  const change = (id: string) =>
    services.store.write(touch => touch({ workspaceId: workspace.id, entity: 'artifact', id }))
  // The four writes follow each other without a pause, so they reach the listener together. Of a,
  // b, a, a each record is told once, at the place of its last change: b, then a.
  for (const id of ['a', 'b', 'a', 'a']) change(id)
  await until(() => items.length > 2)
  expect(changed(items)).toEqual(['b', 'a'])
  unsubscribe()
})

it('ends with the session that opened it', async () => {
  const token = await server.signIn('ada@example.com')
  const ended = new Promise(resolve =>
    connect(server.address, token).onWorkspaceUpdate.subscribe(
      { workspaceSlug: founder.workspaceSlug },
      {
        // Signs out as soon as the first item shows that the stream is open, so the error can only
        // come from a stream that had been let in.
        onData: () => void server.post('/api/auth/sign-out', {}, { authorization: `Bearer ${token}` }),
        onError: error => resolve(error.data?.code),
      },
    ),
  )
  expect(await ended).toBe('UNAUTHORIZED')
})
