// A machine without a display: `npm start`, a plain browser at the address that it prints, and the founder's real
// Claude Code. Only its model is played.
import { mkdtempSync, rmSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { answered, writeInProject } from '../packages/native-runtime/testing/script.ts'
import { startTestAgents, type TestAgents } from '../packages/native-runtime/testing/test-agents.ts'
import { ended, freePort, startWithoutDisplay } from './open-application.ts'
import { launchPlainBrowser, PAGE_PATIENCE_MS } from './plain-browser.ts'

vi.setConfig({ testTimeout: 240_000 })

const home = mkdtempSync(path.join(tmpdir(), 'quorvane-home-'))
let agents: TestAgents
let browser: Browser
let quorvane: ReturnType<typeof startWithoutDisplay>

beforeAll(async () => {
  agents = await startTestAgents()
  browser = await launchPlainBrowser()
  // Started last, because its PATH is the agents' search path: the tools it finds are the ones set
  // up for this test.
  quorvane = startWithoutDisplay(home, await freePort(), { PATH: agents.searchPath })
})
afterAll(async () => {
  quorvane?.launcher.kill('SIGTERM')
  // Both the launcher and the agents have to be gone before the home folder is removed, or they
  // could still write into it.
  await Promise.all([quorvane && ended(quorvane.launcher), browser?.close(), agents?.close()])
  rmSync(home, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 })
})

/** What the launcher prints, once it has. */
const printed = (words: RegExp) =>
  vi.waitUntil(() => words.exec(quorvane.says.text)?.[1], { timeout: PAGE_PATIENCE_MS })

test('an initiative goes from its first sentence to a design and a finished Build', async () => {
  // The scripts are laid down before the browser does anything. This one answers to the objective
  // typed further down, so the two texts must stay alike. A step written as a function takes an id
  // out of earlier results, since the id is not known until the run.
  agents.model.on(
    'Sell more tea',
    {
      host: 'save_task',
      input: { fields: { title: 'Write the letter', acceptanceCriteria: 'It fits on a page' } },
    },
    { host: 'save_document', input: { title: 'Tea plan', type: 'plan', content: 'Write to offices.' } },
    ({ results }) => ({
      host: 'propose_plan',
      input: {
        target: 'Ten offices buy tea',
        closeCondition: 'Ten orders are paid',
        plan: answered(results, 'artifactId'),
      },
    }),
    { say: 'The plan is ready for you.' },
  )
  // These are the criteria saved with the task above, so this script belongs to the work on that
  // task. The file it writes is the one read at the end.
  agents.model.on(
    '## Acceptance criteria\nIt fits on a page',
    { write: path.join(agents.folder, 'letter.txt'), content: 'Dear office\n' },
    { say: 'The letter is written.' },
  )
  // The same words as the prompt of request_design below; changing one without the other leaves
  // the design without its script.
  agents.model.on(
    'A calm letterhead',
    writeInProject(
      'lib/theme.css',
      `main { padding: 80px 24px } [data-theme='dark'] main { color: #eee; background: #111 }`,
    ),
    writeInProject(
      'screens/Home.tsx',
      `import '../lib/theme.css'; export default () => <main>Harbour tea</main>`,
    ),
    { say: 'Calm it is.' },
  )
  // Follows the acceptance of the plan. The design is requested first, and the Build is then
  // proposed for the task that the results name.
  agents.model.on(
    'Approved: a plan',
    { host: 'request_design', input: { title: 'Letterhead', prompt: 'A calm letterhead' } },
    ({ results }) => ({ host: 'propose_build', input: { taskId: answered(results, 'taskId') } }),
    { say: 'The letter can be built.' },
  )

  // A new context has no session, so the way in begins with the sign-in.
  const page = await (await browser.newContext()).newPage()
  const press = (name: string | RegExp) => page.getByRole('button', { name }).first().click()
  // The address comes from what the launcher printed, as a person at a terminal would take it. The
  // bracketed part of the pattern is what is returned.
  await page.goto(await printed(/Open (http\S+) in a browser/))
  await page.getByLabel('Email').fill('ada@example.com')
  await page.keyboard.press('Enter')
  await page.getByLabel(/^Code sent to/).waitFor()
  // Waited for only after the page says that a code was sent. From a line that ends in ': 123456'
  // only the digits are typed.
  await page.keyboard.type(await printed(/Sign-in code for ada@example\.com: (\d+)/))
  await page.getByLabel('Company name').fill('Harbour')
  await press('Create workspace')
  await page.getByLabel(/^What does the company offer/).fill('Tea for offices')
  await press('Finish setup')

  await page.getByRole('textbox', { name: 'Initiative objective' }).fill('Sell more tea')
  await page.getByRole('combobox', { name: 'Working folder' }).click()
  await page.getByRole('option', { name: 'Enter a path…' }).click()
  // The folder has to be the agents' own, because the script for the task writes its letter there.
  await page.getByRole('textbox', { name: 'Folder' }).fill(agents.folder)
  await page.keyboard.press('Enter')
  await page.locator('form [type=submit]').click()
  // Accepting the plan is what sets off the script for an approved plan, whose last words are
  // awaited next.
  await press(/^Accept/)
  await page.getByText('The letter can be built.').waitFor()
  await page.getByRole('link', { name: 'Decisions' }).click()
  await page.getByText('Design ready for review').waitFor()
  // The design is answered here, before the test turns to the Build.
  await press('Approve')
  await page.getByRole('link', { name: 'Build', exact: true }).click()
  await page.getByRole('link', { name: /Write the letter/ }).click()
  await page.getByText('The letter is written.').waitFor()
  await page.getByText('Ready for review').waitFor()
  // The page only reports the work; the file on disk proves that the agent's tool really wrote it.
  expect(await readFile(path.join(agents.folder, 'letter.txt'), 'utf8')).toBe('Dear office\n')
})
