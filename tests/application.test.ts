// The built application in a real browser, against a real server: what a founder does on the first day, and
// what must survive whatever happens to the process.
import type { ChildProcess } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { startTestServer, type TestServer } from '../packages/api-server/testing/test-server.ts'
import { ended, openApplication, spawnApplication } from './open-application.ts'

let server: TestServer
/**
 * The tests share this home, so a session that one launch has kept is there for the next.
 */
const home = mkdtempSync(path.join(tmpdir(), 'quorvane-home-'))
/**
 * Every launch has to be entered here, or it would outlive its test. Those that have already ended
 * may stay, since a further signal does nothing to them.
 */
const started = new Set<ChildProcess>()

beforeAll(async () => {
  server = await startTestServer()
})
afterEach(async () => {
  // All are signalled before any is awaited, so they shut down side by side. The wait matters
  // because of the shared home: a launch that meets a running application ends by itself.
  for (const application of started) application.kill('SIGTERM')
  await Promise.all([...started].map(ended))
  started.clear()
})
afterAll(async () => {
  await server.close()
  rmSync(home, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 })
})

async function open() {
  const opened = await openApplication(home, server.address)
  started.add(opened.application)
  return opened
}

const email = 'ada@example.com'
/**
 * Passed as a string because `desktop` exists in the page and not in this process. It gives
 * undefined while nobody is signed in, so a caller can poll it until there is an address.
 */
const signedIn = (page: Page) =>
  page.evaluate<string | undefined>('desktop.auth.getSession().then(session => session?.user.email)')

test('a founder signs in once, whatever happens to the application', async () => {
  const first = await open()
  await first.page.getByLabel('Email').fill(email)
  await first.page.keyboard.press('Enter')
  const code = await vi.waitUntil(() => server.codes.get(email), { timeout: 60_000 })
  await first.page.getByLabel(/code/i).fill(code)
  await vi.waitUntil(() => signedIn(first.page), { timeout: 60_000 })
  // SIGKILL leaves the process no time to save anything, so the session must already be on disk
  // once the page reports it.
  first.application.kill('SIGKILL')
  await ended(first.application)

  const second = await open()
  // Read once without polling: the session has to be there as soon as the page is open.
  expect(await signedIn(second.page)).toBe(email)
  second.application.kill('SIGTERM')
  expect(await ended(second.application)).toBe(0)
})

test('a second launch leaves the first one running and ends by itself', async () => {
  const { application, page } = await open()
  const second = spawnApplication(home, server.address)
  started.add(second)
  expect(await ended(second)).toBe(0)
  // The exit code of a child is null while it runs; a number here would mean that the second
  // launch had brought the first one down.
  expect(application.exitCode).toBeNull()
  // The second may end before the first has shown its page.
  await expect.poll(() => page.title()).toBe('Quorvane')
})

test('a studio document in the page reaches neither the bridge nor the API', async () => {
  const { page } = await open()
  await page.getByRole('button').first().waitFor()
  // Without allow-same-origin the frame has an opaque origin. Its script reports the type of
  // `desktop` and tries the API at the address that the page itself uses. The document is handed
  // over once the frame says it is ready, and the promise settles on the message that carries
  // `bridge`.
  const seen = await page.evaluate(`new Promise(done => {
    const frame = document.createElement('iframe')
    frame.sandbox = 'allow-scripts'
    const html = '<script>fetch("' + desktop.apiBase + '/trpc/listWorkspaces")' +
      '.then(answer => answer.status, () => "refused")' +
      '.then(api => parent.postMessage({ bridge: typeof desktop, api }, "*"))</' + 'script>'
    addEventListener('message', ({ data, source }) => {
      if (data.type === 'quorvane:frame-ready') {
        source.postMessage({ type: 'quorvane:frame-document', html }, '*')
      }
      if (data.bridge) done(data)
    })
    frame.src = desktop.canvasFrameHost('set-hostile')
    document.body.append(frame)
  })`)
  // "refused" means that the fetch was rejected. Any answer, even an error status, would give a
  // number and fail the test.
  expect(seen).toEqual({ bridge: 'undefined', api: 'refused' })
})
