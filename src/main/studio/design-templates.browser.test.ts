// Design authors learn from these templates, so each must pass what their own screens have to pass.
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { openTestApplication, type TestApplication } from '@quorvane/desktop-platform/testing'
import {
  compileThemeRuntime,
  type ExecutePreview,
  executePreviewDocumentOn,
  MEDIA,
  previewWorkspace,
  type ThemeMetadata,
  themeRevision,
} from '@quorvane/studio'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { validateTheme } from '../../../packages/studio/theme/stylesheet.ts'
import { offscreenPreviewSurfaces } from './preview-surfaces.ts'

/**
 * Relative to the working directory, so the tests have to run from the folder that holds
 * resources.
 */
const TEMPLATES = 'resources/tessaloom/templates'
const read = (file: string) => readFileSync(path.join(TEMPLATES, file), 'utf8')
/**
 * Read while the module loads, like the manifest below, because test.each needs its rows before
 * any hook runs. A file added to themes is tested without further changes.
 */
const THEMES = readdirSync(path.join(TEMPLATES, 'themes'))

interface Scaffold {
  id: string
  platform: keyof typeof MEDIA
  screen: string
  parts: string[]
}
const { scaffolds } = JSON.parse(read('scaffolds/manifest.json')) as { scaffolds: Scaffold[] }

let application: TestApplication
let execute: ExecutePreview
let folder: string
beforeAll(async () => {
  const none = () => new Response('none', { status: 404 })
  application = await openTestApplication({ app: none, studio: none })
  execute = executePreviewDocumentOn(offscreenPreviewSurfaces(application.platform.offscreen))
  // Parent of all placed scaffolds, so one removal at the end clears them together.
  folder = mkdtempSync(path.join(os.tmpdir(), 'templates-'))
})
afterAll(async () => {
  await application.close()
  rmSync(folder, { recursive: true })
})

/** The scaffold as its README says to use it. */
function place({ id, screen, parts }: Scaffold, rename = (text: string) => text) {
  // A new folder for each call, so changes made to one placed scaffold can't show up in another.
  const root = mkdtempSync(path.join(folder, `${id}-`))
  const copy = (from: string, to: string) => {
    mkdirSync(path.join(root, to), { recursive: true })
    // Each .tsx must have a .css of the same name beside it, or read throws. rename changes the
    // text of both files, not their names.
    for (const ending of ['.tsx', '.css'])
      writeFileSync(
        path.join(root, to, path.basename(from, '.tsx') + ending),
        rename(read(from.replace('.tsx', ending))),
      )
  }
  copy(`scaffolds/${screen}`, 'screens')
  // Parts lose their folders here: only the base name is kept, so two parts of the same name would
  // overwrite each other in lib.
  for (const part of parts) copy(part, 'lib')
  return { root, sourcePath: `screens/${path.basename(screen)}` }
}

const DEVICES = { mobile: 'ios', tablet: 'none', web: 'browser', desktop: 'none' } as const
const render = (
  { platform }: Scaffold,
  { root, sourcePath }: ReturnType<typeof place>,
  wishes: Partial<Parameters<typeof previewWorkspace>[0]>,
) =>
  previewWorkspace(
    {
      workspaceRoot: root,
      sourcePath,
      viewport: { width: MEDIA[platform].width, height: MEDIA[platform].minHeight, scale: 1 },
      device: { platform: DEVICES[platform] },
      vision: false,
      ...wishes,
    },
    execute,
  )
/**
 * toMatchObject ignores fields that aren't named here but compares arrays in full, so an empty
 * list means not a single error or finding.
 */
const FAULTLESS = { ok: true, tokenErrors: [], consoleErrors: [], checks: { findings: [] } }

test.each(THEMES)('the theme %s is complete', name => {
  expect(validateTheme(read(`themes/${name}`))).toEqual([])
})

// In turn: every scaffold is seen by day and by night, and so is every theme.
test.each(scaffolds.map((scaffold, turn) => ({ ...scaffold, turn })))(
  '$id has no fault in light and dark themes',
  async ({ turn, ...scaffold }) => {
    const placed = place(scaffold)
    // Even turns take themes 0, 2, 4 and so on, odd turns 1, 3, 5, which halves the renders for
    // each scaffold.
    const themes = THEMES.filter((_, index) => (index + turn) % 2 === 0)
    const renders = themes.map((name, index) => {
      // turn >> 1 gives 0, 0, 1, 1 for turns 0 to 3. Theme 0 is therefore light in turn 0 and dark
      // in turn 2, and theme 1 likewise in turns 1 and 3, so four scaffolds show each theme in
      // both modes.
      const isDay = (index + (turn >> 1)) % 2 === 0
      return render(scaffold, placed, { theme: compiled(name), colorMode: isDay ? 'light' : 'dark' })
    })
    for (const result of await Promise.all(renders)) expect(result).toMatchObject(FAULTLESS)
  },
)

/**
 * The revision is computed from the same css and the same empty font list that go into the
 * metadata. With no font faces listed, the font reader can return an empty buffer.
 */
function compiled(name: string) {
  const css = read(`themes/${name}`)
  const revision = themeRevision(css, [])
  const metadata: ThemeMetadata = {
    schemaVersion: 1,
    revision,
    updatedAt: '',
    source: { kind: 'manual' },
    fontFaces: [],
  }
  return compileThemeRuntime({ css, metadata }, () => Buffer.alloc(0))
}

test('a workspace without a theme gets one under its own names', async () => {
  // Gives the tokens a prefix of the workspace's own: --color-ink becomes --ui-color-ink, and the
  // class text-body becomes ui-text-body. The lookbehind wants a dot, quote or space before text-,
  // so a custom property such as --text-body isn't touched.
  const own = (text: string) =>
    text
      .replace(/--(?=(?:border-width|color|duration|font|palette|radius|shadow|space)-)/g, '--ui-')
      .replace(
        /(?<=[."' ])text-(?=(?:body|caption|data|heading|label|meta|mono|row\w+|title)\b)/g,
        'ui-text-',
      )
  const scaffold = scaffolds.find(({ id }) => id === 'web-report')!
  const placed = place(scaffold, own)
  // The theme goes through the same renaming as the scaffold, otherwise the two would no longer
  // agree on names.
  writeFileSync(path.join(placed.root, 'lib/theme.css'), own(read('themes/ledger.css')))
  // The $& below puts the matched import back, so theme.css is loaded just before workbench.css.
  // If that import were worded differently, replace would change nothing and the theme would stay
  // unused.
  const shell = path.join(placed.root, 'lib/workbench.tsx')
  writeFileSync(
    shell,
    readFileSync(shell, 'utf8').replace("import './workbench.css'", "import './theme.css'\n$&"),
  )
  // No theme is passed to the render, so the workspace's own lib/theme.css has to supply the
  // tokens.
  for (const colorMode of ['light', 'dark'] as const)
    expect(await render(scaffold, placed, { colorMode })).toMatchObject(FAULTLESS)
})
