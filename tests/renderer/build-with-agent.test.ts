// A whole Build as a founder sees it: the built interface, a real server and device, and the real Claude Code. Only
// its model is played.
import { execFileSync } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { accountFor } from '../../packages/api-server/auth/sessions.ts'
import { SAMPLE_FOUNDER } from '../../packages/api-server/sample/create-sample.ts'
import { startDesktopRunner } from '../../packages/native-runtime/runner.ts'
import type { DesktopRunner } from '../../packages/native-runtime/runtime.ts'
import { startTestAgents, type TestAgents } from '../../packages/native-runtime/testing/test-agents.ts'
import { goTo, heading, type Sample, startSample } from './sample-window.ts'

vi.setConfig({ testTimeout: 180_000 })

let sample: Sample
let agents: TestAgents
let runner: DesktopRunner
let root: string

beforeAll(async () => {
  agents = await startTestAgents()
  execFileSync('git', ['init', '--quiet', agents.folder])
  vi.stubEnv('PATH', agents.searchPath)
  vi.stubEnv('HOME', agents.home)
  root = await mkdtemp(path.join(tmpdir(), 'quorvane-build-'))
  sample = await startSample()
  const { store } = sample.server.server.services
  store.write(() => store.run('UPDATE workspaces SET working_directories = json_array(?)', agents.folder))
  runner = startDesktopRunner({
    apiUrl: sample.server.address,
    sessionToken: await sample.server.signIn(SAMPLE_FOUNDER),
    deviceId: 'device-1',
    appVersion: '0.1.0',
    capabilities: [],
    onOperation: async () => null,
    turnNotice: async () => null,
    studio: async function* () {},
    onStatus: () => {},
    agents: {
      accountId: accountFor(store, SAMPLE_FOUNDER).id,
      rootForWorkspace: async id => path.join(root, id),
    },
  })
})
afterAll(async () => {
  await runner?.stop()
  await sample?.close()
  vi.unstubAllEnvs()
  await agents?.close()
  await rm(root, { recursive: true, force: true })
})

const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
const say = async (page: Page, text: string) => {
  await page.getByRole('textbox', { name: 'Message' }).fill(text)
  await page.keyboard.press('Control+Enter')
}

test('a founder starts a Build, answers it, steers, stops and goes on', async () => {
  const options = [
    { label: 'Red', description: 'Warm' },
    { label: 'Blue', description: 'Cool' },
  ]
  agents.model.on(
    'Paint the boat',
    { ask: [{ question: 'Which colour?', header: 'Colour', options }] },
    { write: path.join(agents.folder, 'paint.txt'), content: 'blue paint\n' },
    { run: `touch ${path.join(agents.home, 'made.txt')}`, escalated: true },
    { say: 'Painted **blue**.' },
  )
  agents.model.on('Sand the deck', { run: 'sleep 60' })
  agents.model.on('Go on', { say: 'The deck is next.' })

  const { page, failures } = await sample.open()
  await goTo(page, '/build')
  await page.getByRole('textbox', { name: 'Build objective' }).fill('Paint the boat')
  await press(page, 'Start Build')
  await heading(page, 'Paint the boat')

  await page.getByRole('button', { name: /^Blue/ }).click()
  await press(page, 'Answer')
  await press(page, 'Allow once')
  await page.getByText('Painted blue.').waitFor()
  await page
    .getByRole('region', { name: /^Working diff/ })
    .getByText('+blue paint')
    .waitFor()
  await page.getByText('Ready for review').waitFor()

  await say(page, 'Sand the deck')
  await page.getByText('$ sleep 60').waitFor()
  await press(page, 'Stop')
  await page.getByText('Stopped', { exact: true }).waitFor()
  await say(page, 'Go on')
  await page.getByText('The deck is next.').waitFor()

  for (const command of ['/compact', '/clear']) {
    await page.getByText('Ready for review').waitFor()
    await say(page, command)
    await expect.poll(() => page.getByRole('textbox', { name: 'Message' }).inputValue()).toBe('')
  }
  expect(failures).toEqual([])
})
