// The built application with the founder's real agent tool; only the model is played.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startTestServer, type TestServer } from '../packages/api-server/testing/test-server.ts'
import { startTestAgents, type TestAgents } from '../packages/native-runtime/testing/test-agents.ts'
import { ended, openApplication } from './open-application.ts'

const EMAIL = 'ada@example.com'
const home = mkdtempSync(path.join(tmpdir(), 'quorvane-home-'))
let server: TestServer
let agents: TestAgents

beforeAll(async () => {
  server = await startTestServer({ runnerGraceMs: 30_000 })
  agents = await startTestAgents()
})
afterAll(async () => {
  await server.close()
  await agents.close()
  // Removal is tried again, with a growing pause, while files in the folder are still busy.
  rmSync(home, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 })
})

test('an agent on this device asks the founder in the window, and its answer appears there', async () => {
  const options = ['Blue', 'Red'].map(label => ({ label, description: label }))
  // The played model first asks, then words its reply by the result it gets back. "It will be
  // red." can therefore appear only if the founder's choice has travelled from the window to the
  // agent.
  agents.model.on(
    'Paint the boat',
    { ask: [{ question: 'Which colour?', header: 'Colour', options }] },
    ({ results }) => ({ say: results[0]?.includes('Red') ? 'It will be red.' : 'It will be blue.' }),
  )
  const { workspaceSlug, client } = await server.founder(EMAIL)
  const { store } = server.server.services
  // The statement has no WHERE, so it marks each workspace in this test's database as set up.
  store.write(() => store.run(`UPDATE workspaces SET setup_completed_at = '2026-01-01T00:00:00.000Z'`))

  const { application, page } = await openApplication(home, server.address, { PATH: agents.searchPath })
  try {
    await page.getByLabel('Email').fill(EMAIL)
    await page.keyboard.press('Enter')
    await page.getByLabel(/^Code sent to/).waitFor()
    // The keys go to whatever has the focus, so the code step must be showing first. The `!`
    // relies on the server having recorded a code by then.
    await page.keyboard.type(server.codes.get(EMAIL)!)
    // The runtime is reported some time after the sign-in, so the query is repeated for up to 30
    // seconds, and the session is started only after it succeeds.
    await vi.waitFor(async () => expect((await client.getNativeRuntimes.query()).claude).toBe(true), {
      timeout: 30_000,
    })
    const workingDirectory = agents.folder
    const build = { workspaceSlug, objective: 'Paint the boat', workingDirectory }
    const { sessionId } = await client.startBuildSession.mutate(build)
    // The session was started through the API and not in the window, so the page is sent to it by
    // its hash.
    await page.evaluate(`location.hash = '/build/${sessionId}'`)
    await page.getByRole('button', { name: 'Red' }).click()
    await page.getByRole('button', { name: 'Answer', exact: true }).click()
    await page.getByText('It will be red.').waitFor({ timeout: 60_000 })
  } finally {
    // Runs even when a step above has failed, so that no application stays behind. Code 0 shows an
    // orderly end after SIGTERM.
    application.kill('SIGTERM')
    expect(await ended(application)).toBe(0)
  }
})
