// The built application in a real browser, with the sample company behind a real server.
import path from 'node:path'
import type { Browser, BrowserContext, Page } from 'playwright-core'
import { expect } from 'vitest'
import { createSample } from '../../packages/api-server/sample/create-sample.ts'
import { sampleClock } from '../../packages/api-server/sample/sample-clock.ts'
import { SAMPLE_FOUNDER } from '../../packages/api-server/sample/sample-founder.ts'
import { startTestServer } from '../../packages/api-server/testing/test-server.ts'
import { launchPlainBrowser } from '../plain-browser.ts'

/**
 * This waits for the heading and fails by timeout, so callers also use it to know that a screen
 * has arrived.
 */
export const heading = (page: Page, name: string) =>
  page.getByRole('heading', { level: 1, name, exact: true }).waitFor()

/**
 * Only the hash changes, so the page is not reloaded and keeps what it holds in memory. It returns
 * before the new screen is drawn; the caller has to wait for something on it.
 */
export const goTo = (page: Page, route: string) =>
  page.evaluate(to => {
    location.hash = to
  }, route)

export async function startSample(options: Parameters<typeof startTestServer>[0] = {}) {
  const clock = sampleClock()
  // Milliseconds added to the server's clock. The function given to the server and the two
  // returned below share this one variable.
  let ahead = 0
  const server = await startTestServer({
    renderer: path.resolve('dist/renderer'),
    // The sum is made at each call, so pass() also moves the time of a server that is already
    // running.
    now: () => new Date(clock.now().getTime() + ahead),
    prepare: services => createSample(services, clock),
    ...options,
  })
  const browser: Browser = await launchPlainBrowser()
  // The promise is kept, not its result: two calls of open() at the same moment then share one
  // sign-in instead of starting two.
  let founder: ReturnType<BrowserContext['storageState']> | undefined

  /** By keyboard alone. */
  async function signIn(page: Page, email = SAMPLE_FOUNDER) {
    await page.goto(server.address)
    await enter(page, email)
    await page.getByRole('heading', { level: 1, name: /^(CIC|New workspace)$/ }).waitFor()
  }
  async function enter(page: Page, email: string) {
    await page.getByLabel('Email').waitFor()
    await page.keyboard.type(email)
    await page.keyboard.press('Enter')
    // The code is looked up only once the page says it was sent; earlier there may be none for
    // this address.
    await page.getByLabel(/^Code sent to/).waitFor()
    await page.keyboard.type(server.codes.get(email)!)
  }

  // Signs in once in a context that is thrown away. Its cookies and local storage are what later
  // windows start from.
  async function signedIn() {
    const context = await browser.newContext()
    await signIn(await context.newPage())
    const state = await context.storageState()
    await context.close()
    return state
  }

  return {
    server,
    /** For the server and whoever reads its clock. */
    now: () => new Date(Date.now() + ahead),
    // Steps add up: pass(1000) called twice puts the server two seconds ahead. The clock inside
    // the browser does not move.
    pass(ms: number) {
      ahead += ms
    },
    browser,
    signIn,
    enter,
    /** A window in which the founder is signed in. */
    async open(options: Parameters<Browser['newContext']>[0] = {}) {
      founder ??= signedIn()
      const context = await browser.newContext({
        viewport: { width: 1240, height: 720 },
        storageState: await founder,
        ...options,
      })
      const page = await context.newPage()
      // The list goes on filling after open() has returned, so a test checks it at its end.
      const failures: string[] = []
      page.on('pageerror', error => failures.push(error.message))
      await page.goto(server.address)
      await heading(page, 'CIC')
      return { page, failures }
    },
    async close() {
      // The windows go first, so that none is left calling a server that has closed.
      await browser.close()
      await server.close()
    },
  }
}
export type Sample = Awaited<ReturnType<typeof startSample>>

/** Waits until the window has put attached files on disk: before that a reload may lose them. */
export const filesKept = (page: Page) =>
  expect
    .poll(() =>
      page.evaluate(async () => {
        const name = 'qv-staged-files'
        // To open it first would make it, and leave the application one without its tables.
        if (!(await indexedDB.databases()).some(one => one.name === name)) return 0
        // The request's events are turned into a promise. A count of 0 means not yet, and the poll
        // asks again.
        return new Promise<number>((done, fail) => {
          const opening = indexedDB.open(name)
          opening.onerror = fail
          opening.onsuccess = () => {
            const database = opening.result
            const count = database.transaction('files').objectStore('files').count()
            count.onerror = fail
            count.onsuccess = () => {
              // A connection left open could block a later upgrade or deletion of the database by
              // the application.
              database.close()
              done(count.result)
            }
          }
        })
      }),
    )
    .toBeGreaterThan(0)
