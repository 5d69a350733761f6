// The built application with a design project on disk, open on its canvas.
import { cpSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { startTestServer } from '../packages/api-server/testing/test-server.ts'
import { ended, openApplication } from './open-application.ts'

const EMAIL = 'ada@example.com'
const FIXTURES = 'packages/studio/fixtures/screens'
const PATIENCE = 60_000

async function until<Value>(find: () => Value | undefined | false | Promise<Value | undefined | false>) {
  for (const end = Date.now() + PATIENCE; Date.now() < end; await wait(100)) {
    const found = await find()
    if (found) return found
  }
  throw new Error('What was waited for never came.')
}

/** The Design screen of a new company. */
export async function openDesignScreen(environment: Record<string, string> = {}) {
  const home = mkdtempSync(path.join(tmpdir(), 'quorvane-design-'))
  const server = await startTestServer({ runnerGraceMs: 30_000 })
  const founder = await server.founder(EMAIL)
  server.codes.clear()
  const { store } = server.server.services
  store.write(() => store.run("UPDATE workspaces SET setup_completed_at = '2026-01-01T00:00:00.000Z'"))
  const { application, page } = await openApplication(home, server.address, environment)
  await page.getByLabel('Email').fill(EMAIL)
  await page.keyboard.press('Enter')
  await page.getByLabel(/code/i).fill(await until(() => server.codes.get(EMAIL)))
  await page.getByRole('navigation', { name: 'Screens' }).waitFor()
  await page.evaluate("location.hash = '#/design'")
  return {
    home,
    page,
    server,
    founder,
    async close() {
      application.kill('SIGTERM')
      await ended(application)
      await server.close()
      rmSync(home, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 })
    },
  }
}

/** `screens` names the project's files after the fixtures that they are copies of. */
export async function openDesign(screens: Record<string, string>, environment: Record<string, string> = {}) {
  const opened = await openDesignScreen(environment)
  const { home, page } = opened

  const tree = await until(() => {
    const found = readdirSync(home, { recursive: true, encoding: 'utf8' })
    const name = found.find(file => /sets\/set-[^/]+\/workspace$/.test(file))
    return name && path.join(home, name)
  })
  for (const folder of ['assets', 'components'])
    cpSync(path.join(FIXTURES, folder), path.join(tree, folder), { recursive: true })
  cpSync(path.join(FIXTURES, 'screens'), path.join(tree, 'screens'), {
    recursive: true,
    filter: file => !/\.(tsx?|jsx?|html?)$/.test(file),
  })
  for (const [name, fixture] of Object.entries(screens))
    cpSync(path.join(FIXTURES, `screens/${fixture}.tsx`), path.join(tree, `screens/${name}.tsx`))
  const files = Object.keys(screens).map(name => `screens/${name}.tsx`)
  const manifest = JSON.stringify({ pages: [{ id: 'everyday', name: 'Everyday', screens: files }] })
  writeFileSync(path.join(tree, 'pages.json'), manifest)
  await page.locator('[data-screen]').first().waitFor()
  return { ...opened, tree }
}
