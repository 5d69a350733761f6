// What Quorvane adds to an agent's own time: from "Send" to the tool's start, from what a tool tells to the screen, and
// the memory of a turn that never seems to end.
import { spawnSync } from 'node:child_process'
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import type { Page } from 'playwright-core'
import { startTestServer, type TestServer, until } from '../packages/api-server/testing/test-server.ts'
import type { StartTurn, TurnHost } from '../packages/native-runtime/index.ts'
import { startDevice } from '../packages/native-runtime/testing/start-device.ts'
import { launchPlainBrowser } from '../tests/plain-browser.ts'
import { within } from './within.ts'

/**
 * The aim is text for the reader; nothing in this file compares it with the value.
 */
type Report = (line: { name: string; value: string; aim?: string }) => void
type Founder = Awaited<ReturnType<TestServer['founder']>>

const SENDS = 15
const TURNS = 4
const EVENTS = 10_000
const EMAIL = 'bench@example.com'
const sorted = (values: number[]) => values.toSorted((a, b) => a - b)
/**
 * The length is halved by a shift, so 15 values give index 7, the middle one.
 */
const median = (values: number[]) => sorted(values)[values.length >> 1]!
/**
 * The index is cut down to a whole number: 15 values give 14, which is the slowest, and 40 give
 * 38, the second slowest.
 */
const worst = (values: number[]) => sorted(values)[Math.floor(values.length * 0.95)]!
const spread = (values: number[]) => `${median(values).toFixed(0)} ms (95 %: ${worst(values).toFixed(0)} ms)`

/**
 * One server and one founder serve the three measurements, which run one after the other. Each of
 * them connects a device of its own and stops it, so no two devices compete for the same turns.
 */
export default async function agentTurns(report: Report) {
  const root = mkdtempSync(path.join(tmpdir(), 'quorvane-bench-'))
  const server = await startTestServer({ renderer: path.resolve('dist/renderer'), runnerGraceMs: 60_000 })
  const founder = await server.founder(EMAIL)
  // The application's first screen belongs to a company that is set up.
  server.server.services.store.write(() =>
    server.server.services.store.run(`UPDATE workspaces SET setup_completed_at = '2026-01-01T00:00:00.000Z'`),
  )
  try {
    await sendToStart(server, founder, root, report)
    await eventToScreen(server, founder, root, report)
    await memory(server, founder, root, report)
  } finally {
    await server.close()
    rmSync(root, { recursive: true, force: true })
  }
}

/**
 * Runs a measurement while a device is online, and stops the device even if the measurement
 * throws. Without startTurn the device starts the agent tool it finds in PATH; with it, the given
 * function plays the turns and no tool is needed.
 */
async function withDevice<T>(
  server: TestServer,
  founder: Founder,
  root: string,
  startTurn: StartTurn | undefined,
  measure: () => Promise<T>,
) {
  const runner = startDevice({ apiUrl: server.address, sessionToken: founder.token, root, startTurn })
  try {
    await until(
      async () => (await founder.client.getNativeRuntimes.query()).availability === 'online',
      'the device to be online',
    )
    return await measure()
  } finally {
    await within('the device to stop', runner.stop())
  }
}

/** A tool that only writes down when it was started. */
async function sendToStart(server: TestServer, founder: Founder, root: string, report: Report) {
  // The tool is a shell script that answers the questions for its version and its login, and for
  // any other call adds the time in nanoseconds to this log. One line more therefore means one
  // turn started.
  const log = path.join(root, 'starts')
  const tool = path.join(root, 'claude')
  writeFileSync(log, '')
  writeFileSync(
    tool,
    `#!/bin/sh\ncase "$1" in --version) echo 99.0.0 ;; auth) ;; *) date +%s%N >> '${log}' ;; esac\n`,
  )
  // A file just written has no right to be executed, and without it the device could not start the
  // tool.
  chmodSync(tool, 0o755)
  const before = process.env.PATH
  // The folder goes first, so that this tool is found before a real one of the same name.
  process.env.PATH = `${root}:${before}`
  const { client, workspaceSlug } = founder
  // The last line of the log, from nanoseconds to the milliseconds that Date.now() counts in, so
  // that both can be subtracted.
  const startedAt = () => Number(readFileSync(log, 'utf8').trim().split('\n').at(-1)) / 1e6
  const bare: number[] = []
  const times: number[] = []
  await withDevice(server, founder, root, undefined, async () => {
    const { sessionId } = await client.startMission.mutate({ workspaceSlug, objective: 'Sell more' })
    const idle = () =>
      until(async () => (await client.getMission.query({ sessionId })).run?.finishedAt, 'the turn to end')
    // Sixteen rounds, of which the first is left out of the times: 15 remain.
    for (let send = 0; send <= SENDS; send++) {
      // A message sent into a running turn could join it instead of starting the tool, so the turn
      // before must have ended.
      await idle()
      const known = readFileSync(log, 'utf8').length
      const began = Date.now()
      await client.steerMission.mutate({ sessionId, content: 'Go on' })
      // This wait decides only when to look. The time itself comes from the tool's own line, so
      // the pauses between two looks do not count.
      await until(() => readFileSync(log, 'utf8').length > known, 'the agent tool to start')
      const started = startedAt()
      // The first one finds the tool and asks for its version.
      if (send) times.push(started - began)
      // The bare start is taken when the turn is over, or both would share the processor.
      await idle()
      const alone = Date.now()
      spawnSync(tool, ['bare'])
      bare.push(startedAt() - alone)
    }
  })
  process.env.PATH = before
  // The own share is the difference of the two numbers: 140 ms with a bare start of 50 ms would
  // leave 90.
  report({
    name: '“Send” to the start of the agent tool, of which its bare start',
    value: `${spread(times)}, ${median(bare).toFixed(0)} ms`,
    aim: 'Quorvane’s own share ≤ 100 ms',
  })
}

/** Turns that stay open and say what the measurement wants. */
function playedTurns() {
  // In the order in which the turns started, so hosts[0] is taken for the turn of the first Build.
  const hosts: TurnHost[] = []
  const startTurn: StartTurn = (_turn, host) => {
    let end: () => void = () => {}
    // Resolves when the turn is stopped and not before, which keeps it open for as long as the
    // measurement tells it events.
    const ended = new Promise<{ kind: 'completed' }>(resolve => {
      end = () => resolve({ kind: 'completed' })
    })
    host.onEvent({ kind: 'session', session: `session-${hosts.length}`, model: 'played' })
    hosts.push(host)
    return { ended, steer: async () => true, stop: async () => end() }
  }
  return { hosts, startTurn }
}

/**
 * Counts across turns and measurements, so that no two calls share an id and a result finds its
 * own call.
 */
let calls = 0
function callTool(host: TurnHost, command: string, output: string) {
  const id = `call-${calls++}`
  host.onEvent({ kind: 'tool-call', id, agent: null, tool: 'claude/Bash', input: { command } })
  host.onEvent({ kind: 'tool-result', id, output, isError: false })
}

const startBuild = async ({ client, workspaceSlug }: Founder) =>
  (await client.startBuildSession.mutate({ workspaceSlug, objective: 'Build it' })).sessionId

async function eventToScreen(server: TestServer, founder: Founder, root: string, report: Report) {
  const { hosts, startTurn } = playedTurns()
  const browser = await launchPlainBrowser()
  try {
    const page = await browser.newPage()
    await signIn(page, server)
    await withDevice(server, founder, root, startTurn, async () => {
      const builds: string[] = []
      for (let turn = 0; turn < TURNS; turn++) builds.push(await startBuild(founder))
      await until(() => hosts.length === TURNS, `${TURNS} turns to start`)
      await page.evaluate(`location.hash = '/build/${builds[0]}'`)
      // A first call that is seen on the screen proves that the room is open and listening before
      // any time is taken.
      callTool(hosts[0]!, 'first', '')
      await page.getByText('$ first').waitFor()
      // The other three turns keep the server and the device busy: every 50 ms one call each,
      // about 60 calls a second with 2,000 characters of output.
      const others = setInterval(() => {
        for (const host of hosts.slice(1)) callTool(host, 'make', 'x'.repeat(2000))
      }, 50)
      const times: number[] = []
      for (let event = 0; event < 40; event++) {
        // The page starts looking before the event is sent. Otherwise the way of this request into
        // the browser would count as delay.
        const shown = within(
          `event ${event} on the screen`,
          page.evaluate<number>(untilShown(`$ mark ${event} `)),
        )
        // Between 60 and 120 ms, at random, so that the events do not fall into step with the 50
        // ms of the other turns.
        await wait(60 + Math.random() * 60)
        const began = Date.now()
        callTool(hosts[0]!, `mark ${event} `, 'x'.repeat(2000))
        times.push((await shown) - began)
      }
      clearInterval(others)
      // Or they would go on by themselves with the device of the next measurement.
      for (const sessionId of builds) await founder.client.stopMission.mutate({ sessionId })
      report({
        name: `a tool’s event to the screen, ${TURNS} turns at work`,
        value: spread(times),
        aim: '≤ 100 ms at the median',
      })
    })
  } finally {
    await browser.close()
  }
}

/** When the text stands in the page, by the clock that both processes share. */
const untilShown = (text: string) => `new Promise(shown => {
  const look = () => {
    if (document.body.textContent.includes(${JSON.stringify(text)})) shown(Date.now())
    else requestAnimationFrame(look)
  }
  look()
})`

/**
 * The code exists only after Enter has been handled, so the field that asks for it must appear
 * before the code is read from the server.
 */
async function signIn(page: Page, server: TestServer) {
  await page.goto(server.address)
  await page.getByLabel('Email').fill(EMAIL)
  await page.keyboard.press('Enter')
  await page.getByLabel(/^Code sent to/).waitFor()
  await page.keyboard.type(server.codes.get(EMAIL)!)
  await page.getByRole('heading', { level: 1 }).first().waitFor()
}

async function memory(server: TestServer, founder: Founder, root: string, report: Report) {
  // The flag reaches contexts that are made after it, not the running one. Hence the collector is
  // fetched from a new context.
  setFlagsFromString('--expose-gc')
  const collect = runInNewContext('gc') as () => void
  // Collects first, so that the number holds what is still referenced and not what merely waits to
  // be collected.
  const used = () => {
    collect()
    return process.memoryUsage().heapUsed / 1024 ** 2
  }
  const { hosts, startTurn } = playedTurns()
  await withDevice(server, founder, root, startTurn, async () => {
    await startBuild(founder)
    await until(() => hosts.length === 1, 'the turn to start')
    let early = 0
    for (let event = 0; event < EVENTS; event++) {
      callTool(hosts[0]!, `step ${event}`, 'x'.repeat(5000))
      // A short pause after every 20 calls lets timers and sockets have their turn; a loop without
      // one would pile up events that nobody could send on.
      if (event % 20 === 0) await wait(2)
      // Taken at a tenth of the way. Between here and the end come some 9,000 calls with 5,000
      // characters each, about 45 MB, which would show if they were kept.
      if (event === EVENTS / 10) early = used()
    }
    // What is still on its way gets two seconds to arrive, so that it does not count as kept.
    await wait(2000)
    report({
      name: `memory after ${EVENTS} events / after ${EVENTS / 10}, server included`,
      value: `${used().toFixed(0)} / ${early.toFixed(0)} MB`,
      aim: 'flat',
    })
  })
}
