// Agents that work by themselves, as a founder meets them: the built interface, a real server that is turned off at
// night, and the real Claude Code. Only its model is played.
import { createHmac } from 'node:crypto'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startTestServer, type TestServer } from '../../packages/api-server/testing/test-server.ts'
import { completeWorkspaceSetup } from '../../packages/api-server/workspaces/finish-setup.ts'
import type { DesktopRunner } from '../../packages/native-runtime/runtime.ts'
import { startDevice } from '../../packages/native-runtime/testing/start-device.ts'
import { startTestAgents, type TestAgents } from '../../packages/native-runtime/testing/test-agents.ts'
import { launchPlainBrowser } from '../plain-browser.ts'
import { goTo, heading } from './sample-window.ts'

vi.setConfig({ testTimeout: 180_000, hookTimeout: 60_000 })

let folder: string
let time = new Date('2026-03-04T20:00:00Z')
let agents: TestAgents
let server: TestServer
let runner: DesktopRunner | undefined
let token: string
let browser: Browser
let page: Page

const startServer = async (port?: number) => {
  const renderer = path.resolve('dist/renderer')
  server = await startTestServer({ folder, renderer, now: () => time, ...(port && { port }) })
}
const connectDevice = () => {
  const root = path.join(folder, 'device')
  runner = startDevice({ apiUrl: server.address, sessionToken: token, root })
}

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'quorvane-night-'))
  agents = await startTestAgents()
  vi.stubEnv('PATH', agents.searchPath)
  vi.stubEnv('HOME', agents.home)
  await startServer()
  const { workspace, ...founder } = await server.founder('ada@example.com')
  token = founder.token
  const { store } = server.server.services
  store.write(touch => completeWorkspaceSetup(store, touch, workspace.id))
  browser = await launchPlainBrowser()
  page = await browser.newPage({ viewport: { width: 1240, height: 800 } })
  await page.goto(server.address)
  await page.getByLabel('Email').fill('ada@example.com')
  await page.keyboard.press('Enter')
  await page.getByLabel(/^Code sent to/).waitFor()
  await page.keyboard.type(server.codes.get('ada@example.com')!)
  await heading(page, 'CIC')
})
afterAll(async () => {
  await browser?.close()
  await runner?.stop()
  await server?.close()
  vi.unstubAllEnvs()
  await agents?.close()
  await rm(folder, { recursive: true, force: true })
})

const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
const write = (name: string, text: string) => page.getByRole('textbox', { name }).fill(text)

async function createAgent(name: string, prompt: string) {
  await goTo(page, '/automations/new')
  await heading(page, 'New agent')
  await write('Name', name)
  await write('Prompt', prompt)
  await page.getByRole('checkbox', { name: 'Turn on' }).check()
}

const BRIEF = `The Denmark launch waits for one answer from you: which city first? I would take **Aarhus**, because two harbours there have already asked. If it waits a week, the May campaign misses the season.

## What moved

- [Harbour prices](/initiatives/3f9f2b1c-5a0e-4c8e-9d3c-0a1b2c3d4e5f): the new table is written; nobody has to change their contract.
- Two Builds ended, both with green tests.

## Stuck

- The invoice export fails for Swedish customers. It needs a test account from the bank, which was asked for on Monday.`

test('what comes due while the application is off runs once at the next start, and leaves what the founder needs', async () => {
  agents.model.on(
    'Collect what customers said',
    { host: 'save_document', input: { title: 'Customer digest', content: 'Three ask for **Swedish**.' } },
    {
      host: 'propose_rule_change',
      input: {
        slug: 'write-for-customers',
        changes: [],
        archive: true,
        reason: 'Customers write in Swedish now.',
      },
    },
    { say: 'Three harbours ask for **Swedish**; nobody complained.' },
  )
  agents.model.on('Write my brief', { say: BRIEF })
  await createAgent('Customer digest', 'Collect what customers said since yesterday.')
  await press('Create agent')
  await page.getByRole('listitem', { name: 'Customer digest' }).getByText('Every day at 8:00 AM').waitFor()

  const port = Number(new URL(server.address).port)
  await server.close()
  time = new Date('2026-03-07T09:00:00Z')
  await startServer(port)
  await page.reload()

  const card = page.getByRole('listitem', { name: 'Customer digest' })
  await card.getByRole('link', { name: 'Queued' }).click()
  await page
    .getByText(/^Waiting for your device/)
    .first()
    .waitFor()
  connectDevice()
  await page.getByText('Three harbours ask for Swedish').waitFor()
  await page.getByText('Run saved').waitFor()
  await page.getByRole('link', { name: 'Evidence 1' }).click()
  await heading(page, 'Customer digest')

  await goTo(page, '/automations')
  await card.getByText('Recent runs (1)').waitFor()
  await goTo(page, '/decisions')
  await page.getByText('Customers write in Swedish now.').waitFor()

  await goTo(page, '/')
  await page.getByRole('button', { name: /^Notifications/ }).click()
  await page.getByText('The Denmark launch waits').first().click()
  await heading(page, 'Brief')
  await page.getByText('which city first?').waitFor()
})

test('a signed event of another program starts a run, and nothing else does', async () => {
  agents.model.on('Look at the payment', { say: 'Harbour 7 paid twice; the second payment can go back.' })
  await createAgent('Payments', 'Look at the payment and say what is odd.')
  await press('When an event arrives')
  await write('Source name', 'shop')
  await write('Event types', 'payment.failed')
  await press('Create agent')
  const key = await page.getByRole('textbox', { name: 'Signing key' }).inputValue()
  const id = /x-qv-agent: (\S+)/.exec(
    await page.getByRole('region', { name: 'Connect custom events' }).innerText(),
  )![1]!
  const send = async (more: object = {}, signedWith = key) => {
    const event = {
      idempotencyKey: 'e1',
      source: 'shop',
      type: 'payment.failed',
      occurredAt: time,
      payload: {},
    }
    const body = JSON.stringify({ ...event, ...more })
    const signature = createHmac('sha256', signedWith).update(body).digest('hex')
    const headers = { 'x-qv-agent': id, 'x-qv-signature': signature }
    return (await fetch(`${server.address}/events`, { method: 'POST', headers, body })).status
  }
  expect(await send({}, 'guessed')).toBe(401)
  expect(await send({ occurredAt: '2026-02-20T09:00:00Z' })).toBe(400)
  expect(await send({ payload: { harbour: 7 } })).toBe(202)
  expect(await send({ payload: { harbour: 7 } })).toBe(409)
  await press('Done')
  const card = page.getByRole('listitem', { name: 'Payments' })
  await card.getByRole('link', { name: 'Completed' }).click()
  await page.getByText('Harbour 7 paid twice').waitFor()
  expect(agents.model.heard.at(-1)!.body).toContain('harbour')
  await page.getByRole('link', { name: 'Automations' }).first().click()
  await card.getByText('Recent runs (1)').waitFor()
})
