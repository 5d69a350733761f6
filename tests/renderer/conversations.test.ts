// Long conversations and unsent words, in a real browser against the real server.
import path from 'node:path'
import type { Browser, BrowserContext, Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { addEvent } from '../../packages/api-server/conversations/events.ts'
import { caller } from '../../packages/api-server/testing/fill-workspace.ts'
import { startTestServer, type TestServer } from '../../packages/api-server/testing/test-server.ts'
import { launchPlainBrowser } from '../plain-browser.ts'

const EMAIL = 'ada@example.com'
const LONG = 5000

let server: TestServer
let browser: Browser
let context: BrowserContext
let workspaceId: string
const builds: Record<'long' | 'short', string> = { long: '', short: '' }

beforeAll(async () => {
  server = await startTestServer({ renderer: path.resolve('dist/renderer') })
  const founder = caller(server.server.services, EMAIL)
  const workspace = await founder.createWorkspace({ name: 'Harbour', timezone: 'UTC' })
  const workspaceSlug = workspace.slug
  workspaceId = workspace.id
  server.server.services.store.write(() =>
    server.server.services.store.run(`UPDATE workspaces SET setup_completed_at = created_at`),
  )
  const start = async (objective: string) =>
    (await founder.startBuildSession({ workspaceSlug, objective })).sessionId
  builds.short = await start('Small')
  builds.long = await start('Large')
  happen(0, LONG)

  browser = await launchPlainBrowser()
  context = await browser.newContext({ viewport: { width: 1240, height: 720 } })
  const page = await context.newPage()
  await page.goto(server.address)
  await page.getByLabel('Email').fill(EMAIL)
  await page.keyboard.press('Enter')
  await page.getByLabel(/^Code sent to/).waitFor()
  await page.keyboard.type(server.codes.get(EMAIL)!)
  await page.getByRole('heading', { level: 1, name: 'CIC' }).waitFor()
  await page.close()
})
afterAll(async () => {
  await browser?.close()
  await server?.close()
})

afterEach(() => Promise.all(context.pages().map(page => page.close())))

/** Adds lines of many heights to the long Build, and lets its rooms hear of them. */
function happen(from: number, to: number) {
  const { store } = server.server.services
  const build = { id: builds.long, workspace_id: workspaceId }
  store.write(touch => {
    for (let index = from; index < to; index++) {
      const words = `Step ${index}. ${'It works as it should, and nothing else moved. '.repeat(index % 7)}`
      const tool = { type: 'tool_call', title: 'Run', toolName: 'claude/Bash' }
      addEvent(
        store,
        build,
        index % 3 === 0
          ? { type: 'agent_note', title: words }
          : { ...tool, metadata: { args: { command: `step ${index}` }, result: words, isError: false } },
      )
    }
    touch({ workspaceId, entity: 'build', id: builds.long })
  })
}

async function openBuild(id: string) {
  const page = await context.newPage()
  // A browser keeps six connections to a server, and each window's streams hold three of them.
  await page.route('**/trpc/onNotifications*', () => {})
  await page.goto(`${server.address}/#/build/${id}`)
  await page.getByRole('textbox', { name: 'Message' }).waitFor()
  return page
}
const stream = (page: Page) => page.getByRole('region', { name: 'Conversation' })
const go = (page: Page, route: string) =>
  page.evaluate(to => {
    location.hash = to
  }, route)

/** The row at the pane's upper edge and where it stands, to the pixel. */
const reading = (page: Page) =>
  stream(page).evaluate(pane => {
    const edge = pane.getBoundingClientRect().top + 40
    const row = [...pane.querySelectorAll('[data-index]')].find(
      one => one.getBoundingClientRect().bottom > edge,
    )!
    return { text: row.textContent, top: Math.round(row.getBoundingClientRect().top) }
  })

const distanceFromEnd = (page: Page) =>
  stream(page).evaluate(pane => Math.round(pane.scrollHeight - pane.clientHeight - pane.scrollTop))

test('a conversation of 5,000 rows opens at its end, and only what is in sight is on the page', async () => {
  const page = await openBuild(builds.long)
  await page.getByText(`step ${LONG - 1}`).waitFor()
  const most = await stream(page).evaluate(async pane => {
    let rows = 0
    for (let step = 0; step < 100; step++) {
      pane.scrollTop -= 700
      await new Promise(requestAnimationFrame)
      rows = Math.max(rows, pane.querySelectorAll('[data-index]').length)
    }
    return rows
  })
  expect(most).toBeLessThan(60)
})

test('the row being read stays where it is, and is found again', async () => {
  const page = await openBuild(builds.long)
  await page.getByText(`step ${LONG - 1}`).waitFor()
  await stream(page).hover()
  await page.mouse.wheel(0, -3000)
  await page.waitForTimeout(300)
  const before = await reading(page)
  happen(LONG, LONG + 20)
  await page.waitForTimeout(500)
  expect(await reading(page)).toEqual(before)

  await go(page, `/build/${builds.short}`)
  await page.getByRole('heading', { name: 'Small' }).waitFor()
  await go(page, `/build/${builds.long}`)
  await page.getByRole('heading', { name: 'Large' }).waitFor()
  await expect.poll(() => reading(page)).toEqual(before)

  // At the end, what comes is followed.
  await stream(page).focus()
  await page.keyboard.press('End')
  await expect.poll(() => distanceFromEnd(page)).toBe(0)
  happen(LONG + 20, LONG + 33)
  await page.getByText(`step ${LONG + 32}`).waitFor()
})

test('two windows on one draft lose no word, and neither does a reload', async () => {
  const [one, two] = [await openBuild(builds.short), await openBuild(builds.short)]
  const field = (page: Page) => page.getByRole('textbox', { name: 'Message' })
  await field(one).pressSequentially('First words')
  await expect.poll(() => field(two).inputValue()).toBe('First words')
  await field(two).press('End')
  await field(two).pressSequentially(', then more')
  await expect.poll(() => field(one).inputValue()).toBe('First words, then more')
  await one.reload()
  await expect.poll(() => field(one).inputValue()).toBe('First words, then more')
})
