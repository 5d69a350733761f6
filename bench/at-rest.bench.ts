// What a window costs that only stands there, as it does all day: each screen of the sample company, in the application.
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { createSample } from '../packages/api-server/sample/create-sample.ts'
import { sampleClock } from '../packages/api-server/sample/sample-clock.ts'
import { SAMPLE_FOUNDER } from '../packages/api-server/sample/sample-founder.ts'
import { startTestServer } from '../packages/api-server/testing/test-server.ts'
import { ended, openApplication } from '../tests/open-application.ts'
import { launchPlainBrowser } from '../tests/plain-browser.ts'
import { addressIn, EVERY_ROUTE } from '../tests/renderer/every-route.ts'

type Report = (line: { name: string; value: string; aim?: string }) => void
type Sample = Awaited<ReturnType<typeof startSample>>

/**
 * The windows share the routes between them, which at about 14 seconds a route cuts the whole time
 * to roughly a quarter.
 */
const WINDOWS = 4
/** Until all of a screen is read and drawn. */
const ARRIVING_MS = 4000
const RESTING_MS = 10_000
const BUSIEST = 8

/**
 * A process may end between being listed and being read. Then there is no text, which is no reason
 * to stop the measurement.
 */
const read = (file: string) => {
  try {
    return readFileSync(`/proc/${file}`, 'utf8')
  } catch {
    // It has ended meanwhile.
    return ''
  }
}

/** The processes that one has started, and those that they have. */
function startedBy(pid: number): number[] {
  // The parent is the second field after the name in brackets. As that name may hold spaces, the
  // line is cut at its last bracket first: "812 (Web Content) S 640" leaves "S 640", so 640 is the
  // parent of 812.
  const parents = readdirSync('/proc')
    .filter(name => /^\d+$/.test(name))
    .map(name => [Number(name), Number(read(`${name}/stat`).split(') ').at(-1)?.split(' ')[1])] as const)
  // Goes down the whole tree, as a browser's processes start others in turn. The process asked
  // about is not in the list itself.
  const within = (parent: number): number[] =>
    parents.filter(([, of]) => of === parent).flatMap(([child]) => [child, ...within(child)])
  return within(pid)
}

/** What processes have taken so far: nanoseconds of a core, and how often they woke up. */
function taken(pids: number[]) {
  const sum = { cpu: 0, wakes: 0 }
  for (const pid of pids)
    for (const thread of readdirSync(`/proc/${pid}/task`)) {
      // The first number in schedstat is the time the thread has spent on a core, in nanoseconds.
      sum.cpu += Number(read(`${pid}/task/${thread}/schedstat`).split(' ')[0])
      // A voluntary switch means that the thread went to sleep by itself, so each stands for one
      // time that it had been awake.
      sum.wakes += Number(
        /^voluntary_ctxt_switches:\s+(\d+)/m.exec(read(`${pid}/task/${thread}/status`))?.[1],
      )
    }
  return sum
}

/**
 * Takes the counters twice and divides by the time that really passed, since a timer may come
 * late. A second of a core is 1e9 nanoseconds, so 1e7 are one per cent of it: 5e7 within 10
 * seconds are 0.50 %.
 */
async function atRest(pids: number[]) {
  const before = taken(pids)
  const began = performance.now()
  await wait(RESTING_MS)
  const seconds = (performance.now() - began) / 1000
  const { cpu, wakes } = taken(pids)
  return { share: (cpu - before.cpu) / 1e7 / seconds, wakes: (wakes - before.wakes) / seconds }
}
type Rest = Awaited<ReturnType<typeof atRest>>
const told = ({ share, wakes }: Rest) =>
  `${share.toFixed(2)} % of a core, ${wakes.toFixed(0)} wake-ups a second`

async function startSample() {
  // The sample's records and the server read the same clock; with two, the records could lie in
  // the server's future or long past.
  const clock = sampleClock()
  return startTestServer({
    runnerGraceMs: 30_000,
    now: () => clock.now(),
    prepare: services => createSample(services, clock),
  })
}

async function openEmptyPage() {
  // The browser's processes are those that were not there before, so nothing else may be started
  // between the two lists.
  const others = startedBy(process.pid)
  const browser = await launchPlainBrowser()
  await browser.newPage()
  return { browser, pids: startedBy(process.pid).filter(pid => !others.includes(pid)) }
}

async function openWindow(server: Sample) {
  const home = mkdtempSync(path.join(tmpdir(), 'quorvane-bench-'))
  const { application, page } = await openApplication(home, server.address)
  await page.getByLabel('Email').fill(SAMPLE_FOUNDER)
  // Without this the code of an earlier window's sign-in, for the same address, could be read
  // instead of the new one.
  server.codes.clear()
  await page.keyboard.press('Enter')
  await page.getByLabel(/^Code sent to/).waitFor()
  await page.getByLabel(/^Code sent to/).fill(server.codes.get(SAMPLE_FOUNDER)!)
  await page.getByRole('navigation', { name: 'Screens' }).waitFor()
  return {
    page,
    application,
    // The folder can go only when the application has ended. The retries are for files that its
    // processes let go of a little later.
    async close() {
      application.kill('SIGTERM')
      await ended(application)
      rmSync(home, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 })
    },
  }
}

/** As whoever goes elsewhere leaves it: no caret blinks there. Tells whether something turns, as beside an agent at work. */
const leave = (page: Page) =>
  page.evaluate(() => {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
    return document.getAnimations().length > 0
  })

export default async function measure(report: Report) {
  // Only Linux tells it of every thread.
  if (process.platform !== 'linux') return
  const empty = await openEmptyPage()
  const server = await startSample()
  const windows: Awaited<ReturnType<typeof openWindow>>[] = []
  try {
    // One by one: all windows sign in as the same founder, and two at once would take each other's
    // code.
    for (let count = 0; count < WINDOWS; count++) windows.push(await openWindow(server))
    const routes = ['/', ...EVERY_ROUTE]
    const rests: { name: string; value: string; more: number }[] = []
    const visit = async ({ page, application }: (typeof windows)[number]) => {
      // The windows take from one shared list, each the next route when it is done, until none is
      // left. Nobody awaits between looking and taking, so no route is visited twice.
      for (let route = routes.shift(); route; route = routes.shift()) {
        await page.evaluate(`location.hash = '${addressIn(server.server.services.store, route)}'`)
        await wait(ARRIVING_MS)
        const turns = await leave(page)
        // Asked anew for each route, because the browser may have replaced processes on the way.
        // The main process is not among them and gets its own line at the end.
        const browser = startedBy(application.pid!)
        // Both rest during the same ten seconds, so whatever else the machine does touches both,
        // and their difference is the cost of the screen.
        const [screen, bare] = await Promise.all([atRest(browser), atRest(empty.pids)])
        rests.push({
          name: `${route}${turns ? ', where something turns' : ''} / an empty page`,
          value: `${told(screen)} / ${told(bare)}`,
          more: screen.share - bare.share,
        })
      }
    }
    await Promise.all(windows.map(visit))
    // Sorted by the difference to the empty page, the greatest first; the eight at the top are
    // told.
    for (const rest of rests.toSorted((one, other) => other.more - one.more).slice(0, BUSIEST))
      report({ ...rest, aim: '0.3 % more' })
    report({ name: 'the main process', value: told(await atRest([windows[0]!.application.pid!])) })
  } finally {
    await Promise.all([empty.browser.close(), ...windows.map(window => window.close())])
    await server.close()
  }
}
