// How quick the interface itself is: the built renderer over an API that answers at once.
import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { gzipSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { launchPlainBrowser } from '../tests/plain-browser.ts'
import { serveStub } from './stub-server.ts'
import { within } from './within.ts'

type Report = (line: { name: string; value: string; aim?: string }) => void

/**
 * Odd, so the median is one of the measured values; a caller of `measure` may ask for another
 * count.
 */
const RUNS = 7
const INITIATIVES = 1000
const EVENTS = 5000
const INITIATIVE_EVENTS = 2000
/**
 * Resolved against the working directory, so the benchmark must be run from the folder that holds
 * `dist`, after a build.
 */
const RENDERER = path.resolve('dist/renderer')
const RAIL = 'nav[aria-label="Screens"] a'

const median = (values: number[]) => values.toSorted((a, b) => a - b)[values.length >> 1]!
const ms = (values: number[]) => `${median(values).toFixed(0)} ms`

function reportSize(report: Report) {
  const html = readFileSync(path.join(RENDERER, 'index.html'), 'utf8')
  // Finds scripts and preloaded modules alike, as both name a .js file in `src` or `href`:
  // `src="./assets/a.js"` yields `assets/a.js`. Each file is compressed by itself, the way it
  // would be sent.
  const first = [...html.matchAll(/(?:src|href)="\.\/([^"]+\.js)"/g)].map(match => match[1]!)
  const bytes = first.reduce((sum, file) => sum + gzipSync(readFileSync(path.join(RENDERER, file))).length, 0)
  const chunks = readdirSync(path.join(RENDERER, 'assets')).filter(file => file.endsWith('.js')).length
  report({ name: 'first-load script, compressed', value: `${(bytes / 1000).toFixed(0)} kB`, aim: '≤ 250 kB' })
  report({ name: 'chunks loaded when first needed', value: String(chunks - 1) })
}

/** Milliseconds from an action until what it brings is painted. */
const untilPainted = (
  page: Page,
  action: { click: string } | { key: string } | { go: string },
  wanted: string,
) =>
  within(
    `"${wanted}" after ${JSON.stringify(action)}`,
    page.evaluate(
      ([press, selector]) =>
        new Promise<number>(painted => {
          const start = performance.now()
          // Looks for the selector only when something changes. If it matched before the action,
          // the first change of any kind would end the measurement, so callers must first bring
          // the page to a state without it.
          const observer = new MutationObserver(() => {
            if (!document.querySelector(selector)) return
            observer.disconnect()
            // A message after the frame callback arrives once that frame is drawn.
            requestAnimationFrame(() => {
              const { port1, port2 } = new MessageChannel()
              port1.onmessage = () => painted(performance.now() - start)
              port2.postMessage(null)
            })
          })
          // Watching begins before the action, so that no change slips by. Attributes count too,
          // because a switch of screens is recognised by `aria-current` on a link that is already
          // there.
          observer.observe(document.body, { subtree: true, childList: true, attributes: true })
          if ('click' in press) document.querySelector<HTMLElement>(press.click)!.click()
          else if ('go' in press) location.hash = press.go
          else window.dispatchEvent(new KeyboardEvent('keydown', { key: press.key, ctrlKey: true }))
        }),
      [action, wanted] as const,
    ),
  )

/** Marks in the page itself when the shell is there: whoever looks from outside does so twice a second at worst. */
const markShell = (page: Page) =>
  page.addInitScript(rail => {
    // An init script runs in every new document before the page's own scripts, so one call covers
    // all later navigations. It watches `document` because there is no body yet.
    const observer = new MutationObserver(() => {
      if (!document.querySelector(rail)) return
      observer.disconnect()
      performance.mark('shell')
    })
    observer.observe(document, { subtree: true, childList: true })
  }, RAIL)

/** The longest task while the screen passes by: down by positive steps, up by negative ones. */
const longestScrollTask = (page: Page, step: number) =>
  page.evaluate(async step => {
    // The browser reports tasks as `longtask` only from 50 ms on, so 0 at the end means that none
    // was that long.
    let longest = 0
    const observer = new PerformanceObserver(list => {
      for (const { duration } of list.getEntries()) longest = Math.max(longest, duration)
    })
    observer.observe({ entryTypes: ['longtask'] })
    // Whatever scrolls the longest way: the pane itself or a column of the screen.
    const hidden = (element: Element) => element.scrollHeight - element.clientHeight
    const [pane] = [...document.querySelectorAll('main, main *')].sort((a, b) => hidden(b) - hidden(a))
    // Ends when a step no longer moves the pane, or after 600 frames. With 1000 hidden pixels and
    // steps of 400 the positions are 0, 400, 800, 1000, and the next step changes nothing. The
    // start value -1 lets the first round through.
    for (let frame = 0, top = -1; pane && frame < 600 && top !== pane.scrollTop; frame++) {
      top = pane.scrollTop
      pane.scrollTop += step
      await new Promise(requestAnimationFrame)
    }
    observer.disconnect()
    return longest
  }, step)

const longTask = (longest: number) => (longest === 0 ? 'none over 50 ms' : `${longest.toFixed(0)} ms`)

export default async function measure(report: Report, runs = RUNS) {
  // One after the other, since the measurements share a single page.
  async function repeat(once: () => Promise<number>) {
    const values: number[] = []
    for (let run = 0; run < runs; run++) values.push(await once())
    return values
  }

  reportSize(report)
  const server = await serveStub(RENDERER, {
    initiatives: INITIATIVES,
    events: EVENTS,
    initiativeEvents: INITIATIVE_EVENTS,
  })
  const browser = await launchPlainBrowser()
  try {
    const page = await browser.newPage({ viewport: { width: 1440, height: 900 } })
    await markShell(page)
    const starts = await repeat(async () => {
      // Leaving first forces a fresh document. Going straight to an address that is already open,
      // with a hash, would move within the page and load nothing.
      await page.goto('about:blank')
      await page.goto(`${server.address}#/decisions`, { waitUntil: 'commit' })
      await page.waitForSelector(RAIL)
      // The mark's time counts from the start of the navigation, so it does not matter how late
      // the wait above noticed the shell.
      return page.evaluate(() => performance.getEntriesByName('shell')[0]!.startTime)
    })
    report({ name: 'navigation to a usable shell', value: ms(starts), aim: '≤ 500 ms' })

    const board = `${RAIL}[href="#/initiatives"]`
    const brief = `${RAIL}[href="#/brief"]`
    const go = (link: string) => untilPainted(page, { click: link }, `${link}[aria-current="page"]`)
    // An untimed visit to each of the two screens, so that the switches below meet a board that
    // has been opened before.
    await go(board)
    await go(brief)
    // The way back is needed to leave the board, but only the way there counts.
    const switches = await repeat(async () => {
      const there = await go(board)
      await go(brief)
      return there
    })
    report({ name: `switch to the visited board of ${INITIATIVES}`, value: ms(switches), aim: '< 100 ms' })

    const openings = await repeat(async () => {
      const opening = await untilPainted(page, { key: 'k' }, '[role=combobox]')
      // The palette must be gone from the document before the next round, or its old box would be
      // taken for the new one.
      await page.keyboard.press('Escape')
      await page.waitForSelector('[role=combobox]', { state: 'detached' })
      return opening
    })
    report({ name: `palette open over ${INITIATIVES} initiatives`, value: ms(openings), aim: '< 50 ms' })

    await go(board)
    const aim = 'none over 50 ms'
    // Scrolls whatever screen is showing, hence the switch to the board just before.
    const boardTask = await longestScrollTask(page, 400)
    report({ name: 'longest task while the board scrolls', value: longTask(boardTask), aim })

    const stream = '[aria-label="Conversation"]'
    /** A room opens for the first time, from a screen beside it. */
    const firstOpenings = (beside: string, room: string) =>
      repeat(async () => {
        // Anew at its own address: one that changes while the application begins to listen would be missed.
        await page.goto('about:blank')
        await page.goto(`${server.address}#${beside}`)
        // The form shows that the first screen stands; only then is the hash changed to the room,
        // whose first rows end the measurement.
        await page.waitForSelector('form')
        return untilPainted(page, { go: room }, `${stream} [data-index]`)
      })
    const initiative = await firstOpenings('/initiatives/new', '/initiatives/long')
    report({
      name: `initiative of ${INITIATIVE_EVENTS} events opens`,
      value: ms(initiative),
      aim: '≤ 200 ms',
    })
    const rooms = await firstOpenings('/build', '/build/long')
    report({ name: `conversation of ${EVENTS} rows opens`, value: ms(rooms), aim: '≤ 200 ms' })
    // Works on the room that the last opening left on display. Steps upwards need a pane that is
    // already scrolled down: from the top the first one would change nothing and end the loop.
    const streamTask = await longestScrollTask(page, -160)
    report({ name: 'longest task while it scrolls', value: longTask(streamTask), aim })
  } finally {
    await browser.close()
    server.close()
  }
}
