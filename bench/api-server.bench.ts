/*
 * Measures how fast the API server answers reads, tells open streams of a write, and copes with
 * big boards, long rooms and many waiting starts. The measurements share one test server in a
 * temporary folder and run strictly one after the other, since two at once would disturb each
 * other's times. They also leave their records behind, so their order matters: the board is
 * measured before the rooms start initiatives of their own in the same company. The queue gets a
 * second founder, whose company begins without those records. Results go out through the report
 * callback, where the aim is text that nothing here checks.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { initTRPC } from '@trpc/server'
import { createHTTPServer } from '@trpc/server/adapters/standalone'
import { addEvent } from '../packages/api-server/conversations/events.ts'
import { type Client, startTestServer, until } from '../packages/api-server/testing/test-server.ts'
import { endTurn } from '../packages/api-server/turns/end-turn.ts'
import { insertMission } from './many-records.ts'

type Report = (line: { name: string; value: string; aim?: string }) => void

export default async function apiServer(report: Report) {
  const folder = await mkdtemp(join(tmpdir(), 'quorvane-bench-'))
  const server = await startTestServer({ folder, runnerGraceMs: 600_000 })
  const founder = await server.founder('bench@example.com')
  try {
    await callsPerSecond(server.address, founder.token, report)
    await writeToEvent(founder.client, founder.workspaceSlug, report)
    await boardCost(server, founder, report)
    await longRoom(server, founder, report)
    await openRooms(server, founder, report)
    await startsWhileOthersWait(await server.founder('queue@example.com'), report)
  } finally {
    await server.close()
    await rm(folder, { recursive: true, force: true })
  }
}

/** A read with its session check, against a bare server that answers a constant. */
async function callsPerSecond(address: string, token: string, report: Report) {
  // The bare server gives the yardstick: the same library and the same way over HTTP, but no
  // session, no database and a constant as its answer.
  const t = initTRPC.create()
  const bare = createHTTPServer({
    router: t.router({ constant: t.procedure.query(() => ({ timezone: 'UTC' })) }),
  })
  // Port 0 lets the system choose a free one, which is read from the address afterwards.
  await new Promise<void>(resolve => bare.listen(0, '127.0.0.1', resolve))
  const { port } = bare.address() as { port: number }
  const ours: number[] = []
  const theirs: number[] = []
  // The two take turns, so that a slow moment of the machine falls on both and hardly moves their
  // ratio.
  for (let round = 0; round < 7; round++) {
    theirs.push(await rate(`http://127.0.0.1:${port}/constant`, {}))
    ours.push(await rate(`${address}/trpc/getAccountSettings`, { authorization: `Bearer ${token}` }))
  }
  // The connections that fetch keeps alive would hold the server open, so they are cut before it
  // closes.
  bare.closeAllConnections()
  bare.close()
  // A ratio instead of a speed, as it depends less on the machine: 3,000 reads against 5,000 give
  // 0.60.
  const share = median(ours) / median(theirs)
  report({
    name: 'reads a second, ours / bare tRPC',
    value: `${median(ours).toFixed(0)} / ${median(theirs).toFixed(0)} = ${share.toFixed(2)}`,
    aim: '≥ 0.5',
  })
}

/**
 * Sixteen workers draw from one counter. Checking and lowering it is a single step without an
 * await between, so exactly 1,500 calls are made. Reading the body to its end gives the connection
 * back for the next call. 1,500 calls in half a second make 3,000 a second.
 */
async function rate(url: string, headers: Record<string, string>) {
  const calls = 1500
  let left = calls
  const started = performance.now()
  const worker = async () => {
    while (left-- > 0) await (await fetch(url, { headers })).arrayBuffer()
  }
  await Promise.all(Array.from({ length: 16 }, worker))
  return calls / ((performance.now() - started) / 1000)
}

/** From sending a write to hearing of it, in each of 100 open streams. */
async function writeToEvent(client: Client, workspaceSlug: string, report: Report) {
  // The moment of the latest write, which the listeners of all streams share. It is right only as
  // long as no two writes are on their way at once.
  let sent = 0
  let started = 0
  const delays: number[] = []
  const streams = Array.from({ length: 100 }, () =>
    client.onWorkspaceUpdate.subscribe(
      { workspaceSlug },
      {
        // A stream's first message says that it is connected. It counts as opened and must not
        // enter the delays.
        onData: ({ data }) =>
          data.entity === 'connected' ? started++ : void delays.push(performance.now() - sent),
      },
    ),
  )
  await until(() => started === streams.length, '100 open streams')
  for (let write = 1; write <= 20; write++) {
    sent = performance.now()
    await client.createArtifact.mutate({ workspaceSlug, title: 'x', content: '', type: 'document', tags: [] })
    // Waits until the write has arrived in all streams, 300 delays after the third one. A late
    // message would otherwise be measured against the next write's start and look too quick.
    await until(() => delays.length === streams.length * write, `write ${write} in every stream`)
  }
  // Open streams would go on hearing of every later write and burden the measurements that follow.
  for (const stream of streams) stream.unsubscribe()
  report({ name: 'write to event, median of 100 streams', value: `${median(delays).toFixed(1)} ms` })
}

/** The board's time must grow no faster than its answer. */
async function boardCost(
  { server }: Awaited<ReturnType<typeof startTestServer>>,
  { client, workspaceSlug, workspace }: { client: Client; workspaceSlug: string; workspace: { id: string } },
  report: Report,
) {
  const { store } = server.services
  // Lives outside the loop over the sizes, so each size tops up the one before: 10 records, then
  // 990 more, then 9,000 more.
  let made = 0
  const perKilobyte: number[] = []
  for (const size of [10, 1000, 10_000]) {
    // One transaction for many: the subject is reading them.
    store.write(() => {
      for (; made < size; made++) insertMission(store, workspace.id, made)
    })
    const times: number[] = []
    let bytes = 0
    for (let round = 0; round < 9; round++) {
      const began = performance.now()
      // The time covers the server's work, the way back, the client's decoding and this encoding.
      // The length is in characters, which is near enough to bytes for a ratio.
      bytes = JSON.stringify(await client.listMissionBoard.query({ workspaceSlug })).length
      times.push(performance.now() - began)
    }
    // The quickest round is the one that other programs disturbed least.
    perKilobyte.push(Math.min(...times) / (bytes / 1000))
    report({
      name: `listMissionBoard, ${size} initiatives`,
      value: `${median(times).toFixed(1)} ms for ${(bytes / 1000).toFixed(0)} kB`,
    })
  }
  // Compares the two larger boards. With 10 initiatives the fixed cost of a call weighs too much
  // for a time by the kilobyte. From 0.020 to 0.022 ms a kilobyte is a growth of 1.10.
  const growth = perKilobyte[2]! / perKilobyte[1]!
  report({ name: 'time a kilobyte, 10,000 / 1,000 initiatives', value: growth.toFixed(2), aim: '≤ 1.2' })
}

/** Opening the room of an agent that has worked for days. */
async function longRoom(
  { server, address }: Awaited<ReturnType<typeof startTestServer>>,
  { client, token, workspaceSlug }: { client: Client; token: string; workspaceSlug: string },
  report: Report,
) {
  const { store } = server.services
  const { sessionId } = await client.startMission.mutate({ workspaceSlug, objective: 'Work for days' })
  // The run is needed at the end, to close it. No device takes part in this file, so the events
  // are written straight into the store.
  const { id: runId } = (await client.getMission.query({ sessionId })).run!
  const room = store.get<{ id: string; workspace_id: string }>(
    'SELECT id, workspace_id FROM conversations WHERE id = ?',
    sessionId,
  )!
  // 24 characters a line, 6,000 in all. With 6,000 calls the room holds some 36 MB of results, and
  // the size reported below shows how much of that an opening carries.
  const result = 'A line of some log file\n'.repeat(250)
  store.write(() => {
    for (let call = 0; call < 6000; call++)
      addEvent(store, room, {
        type: 'tool_call',
        toolName: 'claude/Bash',
        title: 'Run a command',
        metadata: { args: { command: 'npm test' }, result, isError: false },
      })
  })
  // The address that the tRPC client would build for this query, with its input as JSON, made by
  // hand so that the answer can be taken as raw bytes.
  const url = `${address}/trpc/getMission?input=${encodeURIComponent(JSON.stringify({ sessionId }))}`
  const headers = { authorization: `Bearer ${token}` }
  const times: number[] = []
  let bytes = 0
  for (let round = 0; round < 15; round++) {
    const began = performance.now()
    // Undecoded, for which Node takes several times as long as a browser.
    bytes = (await (await fetch(url, { headers })).arrayBuffer()).byteLength
    times.push(performance.now() - began)
  }
  report({
    name: 'getMission, a room of 6,000 tool calls',
    // The quickest round is the one that other programs disturbed least.
    value: `${Math.min(...times).toFixed(0)} ms for ${(bytes / 1000).toFixed(0)} kB`,
    aim: '≤ 100 ms',
  })
  // Ends the run, so that this initiative does not stay at work beside the rooms that are measured
  // next.
  store.write(touch => endTurn(store, touch, runId, { status: 'Completed' }))
}

/** What each step of an agent costs the window in which its room is open: long replies and a large diff included. */
async function openRooms(
  { server }: Awaited<ReturnType<typeof startTestServer>>,
  { client, workspaceSlug }: { client: Client; workspaceSlug: string },
  report: Report,
) {
  const { store } = server.services
  const objective = 'Work for days'
  const { sessionId: mission } = await client.startMission.mutate({ workspaceSlug, objective })
  const { sessionId: build } = await client.startBuildSession.mutate({ workspaceSlug, objective })
  const rooms = [
    { name: 'an initiative', sessionId: mission, read: client.getMission.query },
    { name: 'a Build', sessionId: build, read: client.getBuildSession.query },
  ]
  for (const { name, sessionId, read } of rooms) {
    // The turn is reported by the id of its run, as a device would do it; the conversation leads
    // to that run.
    const { id: executionId } = store.get<{ id: string }>(
      'SELECT id FROM runs WHERE conversation_id = ?',
      sessionId,
    )!
    type Entries = Parameters<typeof client.reportRunnerTurn.mutate>[0]['entries']
    const tell = (entries: Entries) => client.reportRunnerTurn.mutate({ executionId, entries })
    // The ids carry the name of the room, so the entries of the two rooms cannot collide.
    const call = (id: string) =>
      ({ kind: 'event', id: `${name} call ${id}`, type: 'tool_call', title: 'Run a command' }) as const
    const reply = (id: string) =>
      ({ kind: 'message', id: `${name} reply ${id}`, content: 'What I found. '.repeat(150) }) as const
    // 40,000 lines, of which the one with the given number ends in an exclamation mark. No line
    // has the number -1, so diff(-1) is the untouched text and diff(2000) differs from it in one
    // character.
    const diff = (line: number) =>
      ({
        kind: 'diff',
        diff: Array.from(
          { length: 40_000 },
          (_, at) => `+ Line ${at} of code${at === line ? '!' : ''}\n`,
        ).join(''),
      }) as const
    // Five reports of 480 entries each, instead of one huge request: 2,000 calls and 400 replies
    // of about 2,100 characters.
    for (let part = 0; part < 5; part++)
      await tell([
        ...Array.from({ length: 400 }, (_, at) => call(`${part} ${at}`)),
        ...Array.from({ length: 80 }, (_, at) => reply(`${part} ${at}`)),
      ])
    await tell([diff(-1)])
    for (const [what, entry] of [
      ['tool call', call('new')],
      ['reply', reply('new')],
      ...(name === 'a Build' ? ([['changed line', diff(2000)]] as const) : []),
    ] as const) {
      // Read again before each new entry, so that the entry before it is not part of the answer.
      // The same mark serves all nine rounds, which therefore ask for the same difference.
      const { updatedAt: knownUntil } = await read({ sessionId })
      await tell([entry])
      const times: number[] = []
      let bytes = 0
      for (let round = 0; round < 9; round++) {
        const began = performance.now()
        bytes = JSON.stringify(await read({ sessionId, knownUntil })).length
        times.push(performance.now() - began)
      }
      report({
        name: `one more ${what}, for who has ${name} of 2,000 calls open`,
        value: `${(bytes / 1000).toFixed(1)} kB, ${Math.min(...times).toFixed(1)} ms`,
        aim: '≤ 10 kB',
      })
    }
  }
}

/** Starting an initiative must not take longer because others wait for a device. */
async function startsWhileOthersWait(
  { client, workspaceSlug }: { client: Client; workspaceSlug: string },
  report: Report,
) {
  // One start after the other, and the mean in milliseconds. Started together, they would measure
  // their own crowding.
  const start = async (count: number) => {
    const began = performance.now()
    for (let left = count; left > 0; left--)
      await client.startMission.mutate({ workspaceSlug, objective: 'Sell more berths' })
    return (performance.now() - began) / count
  }
  const first = await start(200)
  // Fills the queue to 1,000 between the two samples of 200. The last sample runs while 1,000 to
  // 1,200 initiatives wait, the first with 0 to 200.
  await start(800)
  const last = await start(200)
  report({
    name: 'startMission, after 1,000 that wait / at first',
    value: `${last.toFixed(1)} / ${first.toFixed(1)} ms = ${(last / first).toFixed(2)}`,
    aim: '≤ 1.3',
  })
}

/**
 * Sorts a copy, since callers go on using their lists. Of an even count it takes the upper of the
 * two middle values: index 1,000 of 2,000. The list must not be empty.
 */
const median = (values: number[]) => [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)]!
