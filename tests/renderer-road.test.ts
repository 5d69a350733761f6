// One founder's way through the built application, in a real browser against the real server.
import path from 'node:path'
import type { Browser, BrowserContext, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createSample, SAMPLE_FOUNDER } from '../packages/api-server/sample/create-sample.ts'
import { sampleClock } from '../packages/api-server/sample/sample-clock.ts'
import { startTestServer, type TestServer } from '../packages/api-server/testing/test-server.ts'
import { launchPlainBrowser } from './plain-browser.ts'

const ROUTES: [route: string, title: string][] = [
  ['/decisions', 'Decisions'],
  ['/brief', 'Brief'],
  ['/brief/b', 'Brief'],
  ['/initiatives', 'Initiatives'],
  ['/initiatives/new', 'New Initiative'],
  ['/initiatives/i/plan/a', 'Plan review'],
  ['/initiatives/i', 'Initiative'],
  ['/artifacts/a', 'Document'],
  ['/assets', 'Assets'],
  ['/assets/new', 'Assets'],
  ['/company', 'Library'],
  ['/company/discussions', 'Discussions'],
  ['/connect', 'Connect sources'],
  ['/setup', 'Set up this workspace'],
  ['/settings/general', 'General'],
  ['/settings/codebases', 'Working folders'],
  ['/settings/integrations', 'Integrations'],
  ['/settings/agents', 'Agents'],
  ['/settings/creative', 'Creative production'],
  ['/settings/ad-spend', 'Ad spend'],
  ['/build', 'Build'],
  ['/build/b', 'Build'],
  ['/design', 'Design'],
  ['/video', 'Video'],
  ['/video/runs/r', 'Video'],
  ['/video/v', 'Video'],
  ['/growth', 'Growth'],
  ['/growth/programs/p', 'Content programme'],
  ['/growth/posts/new', 'New post'],
  ['/growth/posts/p', 'Post'],
  ['/growth/inbox/t', 'Conversation'],
  ['/growth/ads/new', 'New ad'],
  ['/sales', 'Sales'],
  ['/sales/r', 'Sales'],
  ['/product', 'Product'],
  ['/product/p', 'Product'],
  ['/insights', 'Metrics'],
  ['/observe', 'Observe'],
  ['/observe/new', 'Observation'],
  ['/observe/o/edit', 'Observation'],
  ['/observe/o', 'Observation'],
  ['/automations', 'Automations'],
  ['/automations/new', 'Automation'],
  ['/automations/a', 'Automation'],
  ['/automations/runs/r', 'Automation run'],
  ['/notifications', 'Notifications'],
  ['/operations', 'Operations'],
  ['/operations/notes', 'Support notes'],
  // Last, when its lists have been read.
  ['/', 'CIC'],
]

let server: TestServer
let browser: Browser
let founder: Awaited<ReturnType<BrowserContext['storageState']>>

beforeAll(async () => {
  const clock = sampleClock()
  server = await startTestServer({ renderer: path.resolve('dist/renderer'), now: clock.now })
  await createSample(server.server.services, clock)
  browser = await launchPlainBrowser()
  const context = await browser.newContext()
  await signIn(await context.newPage(), SAMPLE_FOUNDER)
  founder = await context.storageState()
  await context.close()
})
afterAll(async () => {
  await browser?.close()
  await server?.close()
})

/** By keyboard alone, as everything here. */
async function signIn(page: Page, email: string) {
  await page.goto(server.address)
  await page.getByLabel('Email').waitFor()
  await page.keyboard.type(email)
  await page.keyboard.press('Enter')
  await page.getByLabel(/^Code sent to/).waitFor()
  await page.keyboard.type(server.codes.get(email)!)
  await page.getByRole('heading', { level: 1, name: /^(CIC|New workspace)$/ }).waitFor()
}

async function open(options: Parameters<Browser['newContext']>[0] = {}) {
  const context = await browser.newContext({
    viewport: { width: 1240, height: 720 },
    storageState: founder,
    ...options,
  })
  const page = await context.newPage()
  const failures: string[] = []
  page.on('pageerror', error => failures.push(error.message))
  await page.goto(server.address)
  await heading(page, 'CIC')
  return { page, failures }
}
const heading = (page: Page, name: string) =>
  page.getByRole('heading', { level: 1, name, exact: true }).waitFor()

/** Faster than any hand, a test may press the keys before the new shell listens: then it presses again. */
async function goByPalette(page: Page, screen: string) {
  const field = page.getByRole('combobox', { name: 'Go to a screen or Initiative' })
  await expect
    .poll(async () => {
      if (!(await field.isVisible())) await page.keyboard.press('Control+k')
      return field.isVisible()
    })
    .toBe(true)
  await page.keyboard.type(screen)
  await page.keyboard.press('Enter')
}

/** Keeps the page's text as it stands when each frame is drawn. */
const recordFrames = (page: Page) =>
  page.evaluate(() => {
    const frames: string[] = []
    Object.assign(window, { frames_: frames })
    const record = () => {
      if (frames.at(-1) !== document.body.textContent) frames.push(document.body.textContent)
      requestAnimationFrame(record)
    }
    record()
  })
const recordedFrames = (page: Page) =>
  page.evaluate(() => (window as unknown as { frames_: string[] }).frames_)

test.concurrent.each([
  { name: 'in light', colorScheme: 'light' as const, viewport: { width: 1240, height: 720 } },
  { name: 'in dark', colorScheme: 'dark' as const, viewport: { width: 900, height: 640 } },
  { name: 'at 200 % zoom', colorScheme: 'light' as const, viewport: { width: 620, height: 360 } },
])('every screen opens $name, and none is wider than the window', async ({ colorScheme, viewport }) => {
  const { page, failures } = await open({ colorScheme, viewport })
  for (const [route, title] of ROUTES) {
    await page.evaluate(to => {
      location.hash = to
    }, route)
    await heading(page, title)
    // What the pane cuts off at its side can't be reached: it scrolls only downwards.
    const overflow = await page.evaluate(() =>
      [document.documentElement, document.querySelector('main')!].map(
        element => element.scrollWidth - element.clientWidth,
      ),
    )
    expect([route, ...overflow]).toEqual([route, 0, 0])
  }
  expect(failures).toEqual([])
})

test('a switch of workspace never shows one company under the name of another', async () => {
  const { page } = await open()
  await page.getByText('Season opening').first().waitFor()
  await page.evaluate(() => {
    location.hash = '/initiatives'
  })
  await heading(page, 'Initiatives')
  await recordFrames(page)
  await page.keyboard.press('Control+2')
  await heading(page, 'CIC')
  await page.waitForLoadState('networkidle')
  const after = (await recordedFrames(page)).filter(text => text.includes('Holt & Daughters'))
  expect(after.length).toBeGreaterThan(0)
  expect(after.filter(text => text.includes('Season opening'))).toEqual([])
  expect(await page.evaluate(() => location.hash)).toBe('#/')
})

test('another account finds nothing of the first', async () => {
  // A session of its own, because it ends here.
  const page = await browser.newPage()
  await signIn(page, SAMPLE_FOUNDER)
  await goByPalette(page, 'settings')
  await page.getByRole('button', { name: 'Sign out' }).press('Enter')
  await page.getByLabel('Email').waitFor()
  await recordFrames(page)
  await page.keyboard.type('newcomer@example.com')
  await page.keyboard.press('Enter')
  await page.getByLabel(/^Code sent to/).waitFor()
  await page.keyboard.type(server.codes.get('newcomer@example.com')!)
  await heading(page, 'New workspace')
  expect((await recordedFrames(page)).filter(text => text.includes('Tidewater'))).toEqual([])
})

test('the shell works without a mouse, and gives the focus back', async () => {
  const { page } = await open()
  const focused = () =>
    page.evaluate(
      () => document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent,
    )
  await page.keyboard.press('Tab')
  expect(await focused()).toContain('Tidewater')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.getByRole('combobox').waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(focused).toContain('Go to a screen')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.getByRole('dialog', { name: 'Notifications' }).waitFor()
  await page.keyboard.press('Escape')
  await expect.poll(focused).toMatch(/^Notifications/)
  await page.keyboard.press('Tab')
  await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await heading(page, 'Decisions')
  // A screen that takes the focused control with it leaves the keyboard's place to the next.
  await goByPalette(page, 'settings')
  await page.getByRole('switch', { name: 'Video' }).focus()
  await goByPalette(page, 'initiatives')
  await heading(page, 'Initiatives')
  await expect.poll(() => page.evaluate(() => document.activeElement?.localName)).toBe('main')
  await page.keyboard.press('Tab')
  expect(await focused()).toContain('New Initiative')
})

test('a chosen mode is there before the application starts', async () => {
  const { page } = await open({ colorScheme: 'light' })
  await page.evaluate(() => localStorage.setItem('qv-theme', 'dark'))
  await page.route('**/assets/*.js', () => {})
  await page.reload({ waitUntil: 'commit' })
  const ground = () => page.evaluate(() => getComputedStyle(document.documentElement).backgroundColor)
  await expect.poll(ground).toBe('rgb(26, 24, 22)')
})
