// A founder's day at the design workbench: the built application in a real browser, with the real Claude Code as the
// designer. Only its model is played.
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { writeInProject } from '../../packages/native-runtime/testing/script.ts'
import { startTestAgents, type TestAgents } from '../../packages/native-runtime/testing/test-agents.ts'
import { exampleTheme } from '../../packages/studio/theme/testing/example-theme.ts'
import { openDesignScreen } from '../open-design.ts'
import { filesKept } from './sample-window.ts'

// Both tests share one project window, so the second goes on where the first ended. The agents
// start first, because the workbench is opened with their search path. Each turn of the designer
// is laid down with `agents.model.on` before the words that call for it are sent, by `say` or by a
// button. What comes of it is then read from the canvas, from what the model heard and from the
// exported file.
vi.setConfig({ testTimeout: 240_000, hookTimeout: 120_000 })

let agents: TestAgents
let design: Awaited<ReturnType<typeof openDesignScreen>>
let page: Page
let exported: string

beforeAll(async () => {
  agents = await startTestAgents()
  // The system's file dialog, in which the founder always takes the same place.
  exported = path.join(agents.folder, 'Home.png')
  // A script named `zenity` in the first folder of the search path is found before an installed
  // one. It prints a path as the real dialog does, and needs the executable mode to be started.
  const [tools] = agents.searchPath.split(path.delimiter)
  writeFileSync(path.join(tools!, 'zenity'), `#!/bin/sh\necho '${exported}'\n`, { mode: 0o755 })
  design = await openDesignScreen({ PATH: agents.searchPath })
  ;({ page } = design)
})
afterAll(async () => {
  await design?.close()
  await agents?.close()
})

/**
 * Without `exact`, Playwright also accepts a part of a name, so "Send" would match "Send answer"
 * too.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
const say = async (words: string) => {
  await page.getByRole('textbox', { name: 'Message' }).fill(words)
  await press('Send')
}
/** What the canvas draws. */
const drawn = (words: string) => page.frameLocator('iframe[title=Page]').last().getByText(words)

const THEME = `main { min-height: 100vh; padding: 80px 24px; font: 16px/1.5 system-ui; color: #222; background: #fff }
[data-theme='dark'] main { color: #eee; background: #111 }
`
/**
 * Only the title differs between two versions of the screen, so the title on the canvas tells
 * which version is drawn.
 */
const screen = (title: string) => `import '../lib/theme.css'
export default function Home() {
  return <main><h1>${title}</h1></main>
}
`
/**
 * The path must be the one under which the script below writes the screen.
 */
const manifest = JSON.stringify({ pages: [{ id: 'shop', name: 'Shop', screens: ['screens/Home.tsx'] }] })

test('a project is made, asked about, drawn, changed, restored, themed and exported', async () => {
  await press('+ Project')
  await page.getByRole('textbox', { name: 'Project name' }).fill('Harbour tea')
  await page.keyboard.press('Enter')
  await page.getByRole('combobox', { name: 'Project' }).filter({ hasText: 'Harbour tea' }).waitFor()

  const questions = [
    { id: 'tone', label: 'Which tone?', kind: 'single', options: ['Calm', 'Loud'] },
    { id: 'front', label: 'How does the shop look?', kind: 'file' },
  ]
  // The first turn draws nothing: it asks for one choice and one file, and the work goes on only
  // with the answer.
  agents.model.on('Design a tea shop', { host: 'ask_founder', input: { title: 'The shop', questions } })
  await say('Design a tea shop')
  await press('Calm')
  const buffer = await sharp({ create: { width: 60, height: 40, channels: 3, background: '#357' } })
    .png()
    .toBuffer()
  const picture = { name: 'front.png', mimeType: 'image/png', buffer }
  await page.locator('input[type=file][aria-label="How does the shop look?"]').setInputFiles(picture)
  // The button shows that the picture has been taken in; before that, the answer could leave
  // without it.
  await page.getByRole('button', { name: 'Remove front.png' }).waitFor()

  agents.model.on(
    'Answers to "The shop"',
    writeInProject('pages.json', manifest),
    writeInProject('lib/theme.css', THEME),
    writeInProject('screens/Home.tsx', screen('Tea for everyone')),
    { say: 'A calm shop.' },
  )
  await press('Send answer')
  // These words come last in the script, after the three files, so the screen has been written
  // once they appear.
  await page.getByText('A calm shop.').waitFor()
  await page.getByRole('button', { name: 'Expand front.png' }).waitFor()

  await press('Select')
  // The page hears of it a moment later.
  const cursor = () => drawn('Tea for everyone').evaluate(element => getComputedStyle(element).cursor)
  // A click before the page has switched to selecting would be an ordinary click and pick nothing.
  await expect.poll(cursor).toBe('crosshair')
  await drawn('Tea for everyone').click()
  await page.getByRole('button', { name: 'Remove Home · Tea for everyone' }).waitFor()
  agents.model.on('Name the regulars', writeInProject('screens/Home.tsx', screen('Tea for regulars')), {
    say: 'Regulars it is.',
  })
  await say('Name the regulars')
  await page.getByText('Regulars it is.').waitFor()
  // The founder typed only "Name the regulars"; the tag, the old text and the screen's name come
  // from the selection.
  expect(agents.model.heard.at(-1)?.said.join()).toContain('<h1> "Tea for everyone" on Home')
  await drawn('Tea for regulars').waitFor()

  await press('History')
  await press('Make current')
  // The former title must come back without another turn of the model.
  await drawn('Tea for everyone').waitFor()

  await press('Theme')
  agents.model.on('Warmer', ({ body }) => {
    // The folder of this run is known only from the request, so it is cut out of the body:
    // everything before it up to a quote, backslash or space, then `run-` and six word characters,
    // as in `theme-runs/run-a1B2c3`. A request without it throws here.
    const [run] = /[^"\\\s]*theme-runs\/run-\w{6}/.exec(body)!
    return { write: `${run}/theme.css`, content: exampleTheme().css }
  })
  await page.getByRole('textbox', { name: 'Change the theme' }).fill('Warmer')
  await press('Propose')
  await press('Apply')
  await page.getByText('Changed by instruction').waitFor()
  await press('Close theme')

  await press('Export Home as PNG')
  await press('Save PNG')
  // The file is read only after the dialog has gone, as it may not be written before.
  await page.getByRole('dialog', { name: 'Export Home' }).waitFor({ state: 'detached' })
  expect(await sharp(readFileSync(exported)).metadata()).toMatchObject({ format: 'png', width: 390 })
})

test('a file that waits for the designer is there after a reload', async () => {
  // The path is relative, so the tests have to be started from the folder that holds `docs`.
  await page.getByLabel('Attach files').setInputFiles('docs/shell-light.png')
  await page.getByText('shell-light.png').waitFor()
  await filesKept(page)
  await page.reload()
  await page.getByText('shell-light.png').waitFor()
})
