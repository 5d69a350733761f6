// What the desktop costs: the application against a plain page of the same browser, straight at the same server.
import { type ChildProcess, spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { ended, findPage, freePort, openApplication } from '../tests/open-application.ts'
import { launchPlainBrowser } from '../tests/plain-browser.ts'
import { startBareProxy } from './bare-proxy.ts'
import { within } from './within.ts'

/**
 * Both `value` and `aim` are finished text with their units, so nothing in this module compares
 * the one with the other.
 */
type Report = (line: { name: string; value: string; aim?: string }) => void

const MB = 1024 * 1024
/**
 * An odd count, so that the median is a time that was really measured and not one of two
 * neighbours.
 */
const RUNS = 5
/**
 * One buffer serves as every piece of every download, so that the server spends nothing on making
 * data while a transfer is timed.
 */
const PIECE = Buffer.alloc(MB, 7)
/**
 * Sorts a copy, so the caller's array keeps its order. Of 5 values it takes index 5 >> 1 = 2, the
 * third smallest; an even count gives the upper of the middle two. The list must not be empty,
 * since `!` only silences the type check.
 */
const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!

/** Signs anybody in, sends as many megabytes as asked for, swallows uploads and keeps event streams open. */
async function serve() {
  const session = { user: { id: 'ada', email: 'ada@example.com' }, session: {} }
  const server = createServer(async (request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://server')
    // Without `mb` this is Number(null) = 0, which matters to the media branch alone.
    const size = Number(searchParams.get('mb'))
    if (pathname.startsWith('/media/')) {
      response.writeHead(200, { 'content-type': 'video/mp4', 'content-length': size * MB })
      for (let sent = 0; sent < size && !response.destroyed; sent++) {
        // `write` returns false once the response's buffer is full. Waiting for `drain` keeps the
        // server at the reader's pace; without it, up to 1024 pieces of a megabyte would queue up
        // in memory and disturb what is measured.
        if (!response.write(PIECE)) await new Promise(done => response.once('drain', done))
      }
      response.end()
    } else if (pathname === '/upload') {
      let received = 0
      // The answer goes out after the last byte has come in, so the page's clock covers the whole
      // upload, and the count lets `upload` check that nothing was lost.
      for await (const piece of request) received += piece.length
      response.end(String(received))
    } else if (pathname === '/trpc/onBench') {
      // The response is not ended here, which keeps the stream open. The blank line completes the
      // one event, and its arrival tells the page that the stream stands.
      response.writeHead(200, { 'content-type': 'text/event-stream' }).write('data: 1\n\n')
    } else if (pathname === '/') {
      response.setHeader('content-type', 'text/html').end('<!doctype html><title>Empty</title>')
    } else {
      // Discards a body that nobody reads, so that it does not hold up the connection for the next
      // request.
      request.resume()
      const body = pathname.startsWith('/api/auth/') ? session : { result: { data: [] } }
      response.writeHead(200, { 'content-type': 'application/json', 'set-auth-token': 'bench.token' })
      response.end(JSON.stringify(body))
    }
  })
  // Port 0 lets the system pick a free one, and `address()` knows it only once the server listens.
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  return { server, address: `http://127.0.0.1:${(server.address() as AddressInfo).port}` }
}

/**
 * The clock stops when the action's promise is fulfilled; if it rejects, the error passes through
 * and there is no time.
 */
async function timed(action: () => Promise<unknown>) {
  const start = performance.now()
  await action()
  return performance.now() - start
}

const openWindow = (home: string, address: string) =>
  within('the application’s window', openApplication(home, address))

/** What a founder waits for every morning: everything was installed and built before. */
async function reportSecondStart(report: Report, home: string) {
  const times: number[] = []
  // Starts RUNS + 1 times: run 0 is not counted, runs 1 to 5 are, so the median is taken over
  // five.
  for (let run = 0; run <= RUNS; run++) {
    const [port, debugPort] = [await freePort(), await freePort()]
    // Programs that follow the XDG convention look below HOME only when XDG_CONFIG_HOME is unset.
    // Left in, it could lead them to the user's own settings instead of the temporary home.
    const { XDG_CONFIG_HOME: _, ...inherited } = process.env
    const environment = {
      ...inherited,
      HOME: home,
      QUORVANE_HEADLESS: '1',
      QUORVANE_DATA: path.join(home, 'records'),
      QUORVANE_PORT: String(port),
      QUORVANE_DEBUG_PORT: String(debugPort),
    }
    // Declared outside the timed action because the process is still needed afterwards to end it.
    let launcher!: ChildProcess
    const time = await timed(async () => {
      // A group of its own, so that it ends whole.
      launcher = spawn('npm', ['start'], { detached: true, stdio: 'ignore', env: environment })
      const page = await within('the window of `npm start`', findPage(launcher, debugPort))
      await page.locator('input[type=email]').waitFor()
    })
    // The first one makes the records and the browser's profile.
    if (run) times.push(time)
    // The minus sign addresses the whole process group, which `detached` made the launcher the
    // leader of. A signal to npm alone could leave its children running. The next run uses the
    // same home, so this one is waited for first.
    process.kill(-launcher.pid!, 'SIGTERM')
    await ended(launcher)
  }
  report({
    name: '`npm start` to a usable sign-in page, not the first time',
    value: `${median(times).toFixed(0)} ms`,
    aim: '≤ 1700 ms on a calm machine',
  })
}

/**
 * Takes both times in the same round, so that a slow spell of the machine tends to touch both
 * sides of the ratio. Each clock runs from the launch of the program to its page; closing it again
 * lies outside. Medians of 900 and 600 ms would be reported as "1.50 times (900 / 600 ms)".
 */
async function reportStart(report: Report, home: string, address: string) {
  const empty: number[] = []
  const signIn: number[] = []
  for (let run = 0; run < RUNS; run++) {
    let browser: Awaited<ReturnType<typeof launchPlainBrowser>>
    empty.push(
      await timed(async () => {
        browser = await launchPlainBrowser()
        await (await browser.newPage()).goto(address)
      }),
    )
    await browser!.close()
    let opened: Awaited<ReturnType<typeof openApplication>>
    signIn.push(
      await timed(async () => {
        opened = await openWindow(home, address)
        await opened.page.locator('input[type=email]').waitFor()
      }),
    )
    opened!.application.kill('SIGTERM')
    await ended(opened!.application)
  }
  const [page, application] = [median(empty), median(signIn)]
  report({
    name: 'usable sign-in page / an empty page in the same browser',
    value: `${(application / page).toFixed(2)} times (${application.toFixed(0)} / ${page.toFixed(0)} ms)`,
    // An empty page opened by the same road takes 1.5 times as long.
    aim: '≤ 1.7',
  })
}

/**
 * The script is text that the page evaluates, so it sees none of this module's variables: whatever
 * it needs must be written into it. `Result` is the caller's word and is not checked.
 */
const inPage = <Result>(page: Page, what: string, script: string) =>
  within(what, page.evaluate<Result>(script))

/** Megabytes a second, as the page sees them. */
const read = (page: Page, base: string, megabytes: number) =>
  inPage<number>(
    page,
    `${megabytes} MB to be read`,
    `(async () => {
    const start = performance.now()
    const reader = (await fetch('${base}/media/film?mb=${megabytes}')).body.getReader()
    let received = 0
    for (let piece; !(piece = await reader.read()).done; ) received += piece.value.length
    if (received !== ${megabytes * MB}) throw new Error('Only ' + received + ' bytes arrived')
    return ${megabytes} / (performance.now() - start) * 1000
  })()`,
  )

/**
 * The body is put together before the clock starts, so only its journey and the server's answer
 * count. For 200 MB the server must report 209715200 bytes; any other answer throws instead of
 * yielding a flattering rate.
 */
const upload = (page: Page, base: string, megabytes: number) =>
  inPage<number>(
    page,
    `${megabytes} MB to be uploaded`,
    `(async () => {
    const body = new Blob(Array(${megabytes}).fill(new Uint8Array(${MB})))
    const start = performance.now()
    const stored = await (await fetch('${base}/upload', { method: 'POST', body })).text()
    if (stored !== '${megabytes * MB}') throw new Error('Stored: ' + stored)
    return ${megabytes} / (performance.now() - start) * 1000
  })()`,
  )

async function reportTransfers(report: Report, application: Page, plain: Page, bare: Page, address: string) {
  // The address under which the application's page reaches the API. The other two pages get
  // `address` itself and an empty base, which makes the request relative to the proxy that the
  // page was loaded from.
  const scheme = await application.evaluate<string>('desktop.apiBase')
  for (const [name, transfer] of [
    ['read', read],
    ['upload', upload],
  ] as const) {
    // The three routes take turns within each round, so that a change in the machine's load does
    // not fall on one of them alone.
    const rates: Record<'straight' | 'least' | 'through', number[]> = { straight: [], least: [], through: [] }
    for (let run = 0; run < RUNS; run++) {
      rates.straight.push(await transfer(plain, address, 200))
      rates.least.push(await transfer(bare, '', 200))
      rates.through.push(await transfer(application, scheme, 200))
    }
    const [straight, least, through] = [median(rates.straight), median(rates.least), median(rates.through)]
    // The application's rate as a part of another: 400 MB/s through the scheme against 500 through
    // the proxy gives "80 %". The aim refers to the share of the proxy, which stands first in the
    // line.
    const share = (all: number) => `${((100 * through) / all).toFixed(0)} %`
    report({
      name: `200 MB ${name} through the scheme / through a bare proxy`,
      value: `${share(least)} (${through.toFixed(0)} / ${least.toFixed(0)} MB/s; ${share(straight)} of straight to the server)`,
      aim: '≥ 80 %',
    })
  }
}

/**
 * The kernel gives VmRSS in kB, hence the division by 1024. If the line is absent the result is
 * NaN.
 */
const residentMegabytes = (pid: number) =>
  Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1]) / 1024

async function reportMemory(report: Report, page: Page, pid: number) {
  // `/proc` as read here belongs to Linux; elsewhere the report goes without this line.
  if (process.platform !== 'linux') return
  const base = await page.evaluate<string>('desktop.apiBase')
  const before = residentMegabytes(pid)
  let most = before
  // Samples the peak every 50 ms, so a shorter spike may go unseen. As `most` begins at `before`,
  // the reported growth cannot be negative.
  const watch = setInterval(() => {
    most = Math.max(most, residentMegabytes(pid))
  }, 50)
  await read(page, base, 1024)
  clearInterval(watch)
  report({
    name: 'growth of the main process while 1 GB streams',
    value: `${(most - before).toFixed(0)} MB`,
    aim: '< 64 MB',
  })
}

/**
 * Everything is timed inside the page, which keeps the remote control of the browser out of the
 * numbers. The median of 30 calls in a row is taken first without streams, then again once all 20
 * have delivered their first message and are therefore surely open.
 */
async function reportStreams(report: Report, page: Page) {
  const milliseconds = await inPage<number[]>(
    page,
    'calls among 20 event streams',
    `(async () => {
    const call = async () => {
      const start = performance.now()
      await (await fetch(desktop.apiBase + '/trpc/listBench')).text()
      return performance.now() - start
    }
    const median = async () => {
      const times = []
      for (let n = 0; n < 30; n++) times.push(await call())
      return times.sort((a, b) => a - b)[15]
    }
    const alone = await median()
    const streams = await Promise.all(Array.from({ length: 20 }, () => new Promise(open => {
      const stream = new EventSource(desktop.apiBase + '/trpc/onBench')
      stream.onmessage = () => open(stream)
    })))
    const among = await median()
    for (const stream of streams) stream.close()
    return [alone, among]
  })()`,
  )
  const [alone, among] = milliseconds as [number, number]
  report({
    name: 'an ordinary call with 20 open event streams / without',
    value: `${(among / alone).toFixed(2)} times (${among.toFixed(1)} / ${alone.toFixed(1)} ms)`,
  })
}

/**
 * The two start reports come first because they wait for the sign-in page and the home is shared:
 * nobody may have signed in with it yet. The later reports share one signed-in window.
 */
export default async function measure(report: Report) {
  const { server, address } = await serve()
  const home = mkdtempSync(path.join(tmpdir(), 'quorvane-bench-'))
  await reportStart(report, home, address)
  await reportSecondStart(report, home)

  const plainBrowser = await launchPlainBrowser()
  const plain = await plainBrowser.newPage()
  await plain.goto(address)
  const { application, page } = await openWindow(home, address)
  await page.locator('input[type=email]').waitFor()
  // The code is arbitrary: the server gives the same session for whatever is asked below
  // `/api/auth/`.
  await inPage(page, 'the sign-in', `desktop.auth.verifyOtp('ada@example.com', '123456')`)
  const proxy = await startBareProxy(address)
  const bare = await plainBrowser.newPage({ ignoreHTTPSErrors: true })
  await bare.goto(proxy.address)
  await reportTransfers(report, page, plain, bare, address)
  await proxy.close()
  await reportMemory(report, page, application.pid!)
  await reportStreams(report, page)

  application.kill('SIGTERM')
  // Both must have ended before the home is removed, or they could still write into it.
  await Promise.all([ended(application), plainBrowser.close()])
  // `close` alone would wait for connections that are still open, such as those kept alive.
  server.closeAllConnections()
  server.close()
  rmSync(home, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 })
}
