import { appendFileSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { CanvasSection } from '@shared/studio/canvas.ts'
import type { StudioStreamEvent } from '@shared/studio/generation.ts'
import { expect, test } from 'vitest'
import { temporaryFolder, writeFiles } from '../../workspace/testing/project.ts'
import { scriptedAuthor } from '../testing/author.ts'
import { openStudio } from '../testing/studio.ts'
import { importedReferenceScreens } from './imported-references.ts'

const SECTIONS: CanvasSection[] = [
  { id: 'flow', artboards: [{ id: 'one', label: 'One', width: 390, height: 844 }], notes: [] },
]
const OLD_FAULT = { ok: false, consoleErrors: [{ level: 'error' as const, message: 'An old fault' }] }
const NO_FINDINGS = {
  findings: [],
  inventory: { fontFamilies: [], fontSizes: [], fontWeights: [], textColors: [], surfaceColors: [] },
  counts: { text: 0, interactive: 0, blocking: 0, advisory: 0 },
  truncated: false,
}
const HARNESS = 'function DesignCanvas() {}\nDCArtboard\nObject.assign(window, {})'

function openImport(files: Record<string, string>, options: Parameters<typeof openStudio>[0] = {}) {
  const folder = temporaryFolder()
  writeFiles(folder, files)
  const choice = { folder: folder as string | null }
  const importDirectory = async () => {
    if (choice.folder === 'no dialog') throw new Error('Install zenity or kdialog to choose files.')
    return choice.folder
  }
  const dialogs = { savePath: async () => null, importDirectory }
  const opened = openStudio({ dialogs, ...options })
  const events: StudioStreamEvent[] = []
  const importDesign = () => opened.studio.importDesign(event => void events.push(event))
  return { ...opened, choice, events, importDesign }
}

test('a chosen export becomes a project, whose theme is read in the background', async () => {
  const { choice, events, importDesign, renders, runs, store, studio } = openImport(
    {
      'index.html': '<link rel="stylesheet" href="styles.css"><p>Shop',
      'styles.css': 'p{color:red}',
      'CLAUDE.md': '# Rules',
    },
    { execute: () => ({ ...OLD_FAULT, metrics: { nodes: 1, width: 1440, height: 2000, loadMs: 1 } }) },
  )
  const result = await importDesign()
  expect(result).toMatchObject({ ok: true, pages: 1, theme: 'reading', designRulesMarkdown: '# Rules' })
  const { id, screens } = store.listSets()[0]!
  expect([screens[0]?.height, renders[0]?.vision]).toEqual([2000, false])
  await expect.poll(() => runs[0]?.asked).toMatchObject({ setId: id })
  runs[0]!.fail(new Error('No.'))
  await expect.poll(() => events).toEqual([{ type: 'theme-run', workspaceSlug: 'acme' }])

  const added = await studio.addPage(id, 'Pricing')
  expect(added).toEqual({ ok: true, pageId: 'screen-pricing' })
  expect(await studio.deletePage(id, 'screen-pricing')).toEqual({ ok: true })
  expect(store.requireSet(id).screens).toHaveLength(1)

  choice.folder = null
  expect(await importDesign()).toEqual({ ok: false, cancelled: true })
  choice.folder = 'no dialog'
  expect(await importDesign()).toMatchObject({ error: 'Install zenity or kdialog to choose files.' })
  choice.folder = temporaryFolder()
  expect(await importDesign()).toEqual({
    ok: false,
    error: 'No HTML pages found at the top of the export folder',
  })
})

test.each([
  [['about.html', 'contact.html', 'Home.html', 'index.htm'], 'screen-index'],
  [['Contact.html', 'Home.html'], 'screen-home'],
])('an imported site with %j opens on %s', async (files, first) => {
  const { importDesign, store, studio } = openImport(
    Object.fromEntries(files.map(name => [name, `<p>${name}`])),
  )
  await importDesign()
  const { id } = store.listSets()[0]!
  expect((await studio.snapshot()).settings.activePages?.[id]).toBe(first)
})

test('a folder that is imported again makes a project of another name, under the same design’s', async () => {
  const { importDesign, store } = openImport({ 'index.html': '<p>Shop' })
  const results = [await importDesign(), await importDesign(), await importDesign()]
  const [first, ...others] = store.listSets().map(({ name }) => name)
  expect(others).toEqual([`${first} 2`, `${first} 3`])
  expect(results).toMatchObject(results.map(() => ({ name: first })))
})

test('nobody deletes a project that is being imported, and a turn there waits until it is whole', async () => {
  const turns: Promise<unknown>[] = []
  const { runAuthor } = scriptedAuthor({ files: { 'About.html': '<p>About' } })
  const { importDesign, store, studio } = openImport(
    { 'Shop.html': '<p>Shop' },
    {
      runAuthor,
      execute() {
        const { id, headCheckpoint } = store.listSets().find(({ origin }) => origin)!
        if (headCheckpoint) return {}
        turns.push(studio.generate({ requestId: 'a', projectId: id, instruction: 'Add a page' }))
        expect(studio.deleteProject(id)).toBe(false)
        return {}
      },
    },
  )
  studio.createProject('Tea')
  expect(await importDesign()).toMatchObject({ ok: true, pages: 1 })
  expect(await Promise.all(turns)).toEqual([{ ok: true }])
})

test('an imported canvas is split into its artboards once, and never under a turn', async () => {
  const { importDesign, store, studio } = openImport(
    { 'index.html': '<p>Shop' },
    { execute: ({ probe }) => (probe ? { probeResult: { sections: SECTIONS } } : {}) },
  )
  await importDesign()
  const { id } = store.listSets()[0]!
  expect(await studio.decomposeImport(id)).toEqual({ ok: true, canvases: 0, warnings: [] })
  writeFiles(store.workspacePath(id), {
    'Board.html': '<body><script src="_imported/js/canvas.js"></script></body>',
    '_imported/js/canvas.js': HARNESS,
  })
  expect((await studio.snapshot()).projects[0]?.canvasesPending).toBe(1)
  store.beginDraft(id, 'Work')
  expect((await studio.decomposeImport(id)).error).toContain('Finish the current design draft')
  store.restoreDraft(id, null)
  expect(await studio.decomposeImport(id)).toEqual({ ok: true, canvases: 1, warnings: [] })
  const { headCheckpoint, screens } = store.requireSet(id)
  expect(headCheckpoint).toBe(2)
  expect(screens.map(screen => screen.artboard?.id)).toContain('one')
  expect((await studio.snapshot()).projects[0]?.canvasesPending).toBe(0)
})

test('an imported canvas keeps the name that the founder gave it, also when it is read again', async () => {
  const { runAuthor } = scriptedAuthor({
    during: () => appendFileSync(store.workspacePath(id, 'Board.html'), '<!-- edited -->'),
  })
  const { importDesign, store, studio } = openImport(
    { 'Board.html': '<script type="text/babel" src="canvas.js"></script>', 'canvas.js': HARNESS },
    { runAuthor, execute: ({ probe }) => (probe ? { probeResult: { sections: SECTIONS } } : {}) },
  )
  await importDesign()
  const { id, screens } = store.listSets()[0]!
  const names = async () => (await studio.snapshot()).pages[id]!.map(entry => entry.page?.name)
  expect(studio.renamePage(id, screens[0]!.id, ' ')).toBe(false)
  expect(studio.renamePage(id, screens[0]!.id, 'Onboarding')).toBe(true)
  expect(await names()).toEqual(['Onboarding'])
  expect(await studio.generate({ requestId: 'a', projectId: id, instruction: 'Edit' })).toEqual({ ok: true })
  expect([store.requireSet(id).headCheckpoint, await names()]).toEqual([3, ['Onboarding']])
  studio.restoreProject(id, 1)
  expect(await names()).toEqual(['Board'])
})

test('an imported page keeps the name that the founder gave it, whichever version is current', async () => {
  const { runAuthor } = scriptedAuthor({ files: { 'Shop.html': '<p>Tea' } })
  const { importDesign, store, studio } = openImport({ 'Shop.html': '<p>Shop' }, { runAuthor })
  await importDesign()
  const { id } = store.listSets()[0]!
  const names = async () => (await studio.snapshot()).pages[id]!.map(entry => entry.name)
  expect(studio.renamePage(id, 'screen-shop', 'Store')).toBe(true)
  expect(await studio.generate({ requestId: 'a', projectId: id, instruction: 'Tea' })).toEqual({ ok: true })
  for (const n of [1, 2]) {
    expect(studio.restoreProject(id, n)).toEqual({ ok: true })
    expect(await names()).toEqual(['Store'])
  }
  await studio.deletePage(id, 'screen-shop')
  expect(studio.versions(id, null)).toMatchObject([
    { changes: 'Store' },
    { changes: 'Store' },
    { active: true },
  ])
  studio.restoreProject(id, 1)
  expect(await names()).toEqual(['Store'])
})

test('a turn on an import shows the author its pages, and renders only what the turn touched', async () => {
  const { asked, runAuthor } = scriptedAuthor({
    files: { 'screens/New.tsx': 'export default () => <h1>New</h1>' },
  })
  const { importDesign, renders, store, studio } = openImport(
    { 'Landing.html': '<p>Shop', 'Components.html': '<p>Kit' },
    { runAuthor },
  )
  await importDesign()
  const { id } = store.listSets()[0]!
  renders.length = 0
  const request = { requestId: 'a', projectId: id, instruction: 'A landing page' }
  expect(await studio.generate(request)).toEqual({ ok: true })
  expect(asked[0]?.attachments?.map(({ name }) => name)).toEqual([
    'Imported reference — Components',
    'Imported reference — Landing',
  ])
  expect(asked[0]?.tokenContextPacket).toBe('')
  expect(asked[0]?.instruction).toContain('mandatory visual authorities')
  const light = renders.slice(2).filter(({ colorMode }) => colorMode === 'light')
  expect(light.map(({ sourcePath }) => sourcePath)).toEqual(['screens/New.tsx'])
  expect(store.requireSet(id).screens).toHaveLength(3)
})

test.each([
  ['a stylesheet', { 'css/base.css': 'p{color:blue}' }],
  ['a script', { 'js/shop.js': 'document.title = "Blue"' }],
  ['a picture', { 'img/tea.svg': '<svg><rect fill="blue"/></svg>' }],
])('a turn that changes only %s renders and versions the pages that use it', async (_, files) => {
  const { asked, runAuthor } = scriptedAuthor({ files, during: () => (renders.length = 0) })
  const { importDesign, renders, store, studio } = openImport(
    {
      'Plain.html': `<link rel="stylesheet" href="css/plain.css"><a href="Shop.html">Plain</a><script>"${'Array.'.repeat(60)}JSON"</script>`,
      'Shop.html':
        '<link rel="stylesheet" href="css/shop.css?v=1"><p>Shop<img src="img/tea.svg"><script src="js/shop.js"></script>',
      'css/plain.css': 'p{margin:0}',
      'css/shop.css': '@import url("base.css");',
      'css/base.css': 'p{color:red}',
      'js/shop.js': 'document.title = "Red"',
      'img/tea.svg': '<svg><rect fill="red"/></svg>',
    },
    { runAuthor },
  )
  await importDesign()
  const { id } = store.listSets()[0]!
  await studio.generate({ requestId: 'a', projectId: id, instruction: 'Make it blue' })
  expect(asked).toHaveLength(1)
  expect(renders.map(({ sourcePath }) => sourcePath)).toEqual(['Shop.html'])
  const pages = (await studio.snapshot()).pages[id]!
  const histories = pages.map(page => [
    page.name,
    studio.versions(id, page.id).map(({ instruction }) => instruction),
  ])
  const first = expect.stringMatching(/import/i)
  expect(Object.fromEntries(histories)).toEqual({ Plain: [first], Shop: [first, 'Make it blue'] })
})

test('a page as tall as its window and more grows only with its content', async () => {
  const texts = ['Shop, edited', 'Shop, edited again', 'Shop, longer']
  const { runAuthor } = scriptedAuthor(...texts.map(text => ({ files: { 'Landing.html': `<p>${text}` } })))
  const { importDesign, store, studio } = openImport(
    { 'Landing.html': '<p>Shop' },
    {
      runAuthor,
      execute: ({ document, viewport: { width, height } }) => ({
        ...OLD_FAULT,
        metrics: { nodes: 1, width, height: height + (document.includes('longer') ? 700 : 500), loadMs: 1 },
      }),
    },
  )
  await importDesign()
  const { id } = store.listSets()[0]!
  const heights: unknown[] = []
  for (const instruction of texts) {
    await studio.generate({ requestId: instruction, projectId: id, instruction })
    heights.push(store.requireSet(id).screens[0]?.height)
  }
  expect(heights).toEqual([1400, 1400, 1600])
})

test('a turn that leaves an imported page hanging in a changed script doesn’t pass, nor does the next', async () => {
  const { runAuthor } = scriptedAuthor(
    { files: { 'js/shop.js': 'for (;;) {}' } },
    {},
    { files: { 'About.html': '<p>We' } },
    {},
    { files: { 'js/shop.js': '1' } },
  )
  const errorsOf = (root: string | null) =>
    readFileSync(join(root!, 'js/shop.js'), 'utf8').startsWith('for')
      ? ['An old fault of the page', 'Load failed: The page did not load within 20 seconds']
      : ['An old fault of the page']
  const { importDesign, store, studio } = openImport(
    { 'About.html': '<p>I', 'Shop.html': '<script src="js/shop.js"></script>', 'js/shop.js': '' },
    {
      runAuthor,
      execute: ({ workspaceRoot }) => ({
        ok: false,
        consoleErrors: errorsOf(workspaceRoot).map(message => ({ level: 'error', message })),
      }),
    },
  )
  await importDesign()
  const { id, headCheckpoint } = store.listSets()[0]!
  const turn = () => studio.generate({ requestId: 'a', projectId: id, instruction: 'Spin' })
  expect(await turn()).toMatchObject({ ok: false, message: expect.stringMatching(/did not load/) })
  expect(await turn()).toMatchObject({ ok: false, message: expect.stringMatching(/did not load/) })
  expect(store.requireSet(id).headCheckpoint).toBe(headCheckpoint)
  expect(await turn()).toEqual({ ok: true })
})

test.each([
  ['once it has come to rest', 0, [0]],
  ['only after a while', 1500, [0, 2000]],
])('an old fault that a page shows %s fails no edit', async (_, after, watches) => {
  const { runAuthor } = scriptedAuthor({ files: { 'Shop.html': '<p>Tea' } })
  const { importDesign, renders, store, studio } = openImport(
    { 'Shop.html': '<p>Shop' },
    {
      runAuthor,
      execute: ({ document, watchMs = -1 }) => ({
        ...((document.includes('<p>Tea') || watchMs >= after) && OLD_FAULT),
        checks: NO_FINDINGS,
        metrics: { nodes: 1, width: 1440, height: 900, loadMs: 1600 },
      }),
    },
  )
  await importDesign()
  const { id } = store.listSets()[0]!
  expect(await studio.generate({ requestId: 'a', projectId: id, instruction: 'Tea' })).toEqual({ ok: true })
  expect(renders.flatMap(({ watchMs }) => watchMs ?? [])).toEqual(watches)
})

test.each([
  ['that the designer made', false],
  ['that the founder added blank', true],
])('a page %s after an old one answers for none of its faults', async (_, isAdded) => {
  const shop = (title: string, more = '') =>
    `<body class="shop"><header id="top"><h1 class="title">${title}</h1></header>${more}</body>`
  const files = (text: string) => ({ files: { 'Berlin.html': text } })
  const broken = shop('Berlin', '<script>broken()</script>')
  const { runAuthor } = scriptedAuthor(files(broken), {}, files(shop('Tee in Berlin')))
  const errorsOf = (document: string) => [
    ...(document.includes('class="title"') ? ['An old fault'] : []),
    ...(document.includes('broken()') ? ['broken is not defined'] : []),
  ]
  const { importDesign, store, studio } = openImport(
    { 'Shop.html': shop('Tea'), 'About.html': '<main><p class="lead">We' },
    {
      runAuthor,
      execute: ({ document }) => ({
        ok: false,
        consoleErrors: errorsOf(document).map(message => ({ level: 'error', message })),
      }),
    },
  )
  await importDesign()
  const { id } = store.listSets()[0]!
  if (isAdded) expect(await studio.addPage(id, 'Berlin')).toMatchObject({ ok: true })
  const turn = () => studio.generate({ requestId: 'a', projectId: id, instruction: 'A shop in Berlin' })
  expect(await turn()).toMatchObject({
    ok: false,
    message:
      'screen-berlin: 1 console/load errors; 0 blocked assets\nscreen-berlin: console error: broken is not defined',
  })
  expect(await turn()).toEqual({ ok: true })
})

test.each([
  ['a new checkout', 1440, ['UI Kit', 'Landing checkout']],
  ['a mobile start', 390, ['UI Kit', 'Mobile app']],
  ['a start', 1440, ['UI Kit', 'Landing']],
])('for %j at %i the author sees %j', (instruction, width, names) => {
  const screens = ['Landing', 'Landing checkout', 'Mobile app', 'UI Kit', 'Generated'].map(name => ({
    ...{ id: name, name, x: 0, y: 0, width: 1440, height: 900 },
    sourcePath: name === 'Generated' ? 'screens/Generated.tsx' : `${name}.html`,
  }))
  expect(importedReferenceScreens(screens, instruction, width).map(({ name }) => name)).toEqual(names)
})
