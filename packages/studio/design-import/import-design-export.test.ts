import { mkdirSync, readdirSync, readFileSync, symlinkSync, truncateSync } from 'node:fs'
import { join } from 'node:path'
import type { CanvasSection } from '@shared/studio/canvas.ts'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { escapeHtml } from '../html/escape.ts'
import { commitWorkspace } from '../workspace/checkpoints/commit.ts'
import { listWorkspaceCheckpoints, readAcceptedWorkspaceProjections } from '../workspace/checkpoints/reads.ts'
import { restoreWorkspaceCheckpoint } from '../workspace/checkpoints/restore.ts'
import { WorkspaceStore } from '../workspace/store/workspace-store.ts'
import { temporaryFolder, writeFiles } from '../workspace/testing/project.ts'
import { type DesignImport, importDesignExport } from './import-design-export.ts'
import { addImportedPage, deleteImportedPage } from './imported-pages.ts'

const MIB = 1024 * 1024
const HARNESS = 'function DesignCanvas(){}\nDCArtboard\nObject.assign(window, {})'

function exported(files: Record<string, string | Uint8Array>, name = 'Acme site (2)') {
  const folder = join(temporaryFolder(), name)
  mkdirSync(folder)
  writeFiles(folder, files)
  return folder
}

async function imported(sourceDir: string, more: Partial<DesignImport> = {}) {
  const store = new WorkspaceStore(temporaryFolder())
  const result = await importDesignExport({ store, workspaceSlug: 'acme', sourceDir, ...more })
  const { id, screens } = result.set
  const files = readdirSync(store.workspacePath(id), { recursive: true, withFileTypes: true })
    .filter(entry => entry.isFile())
    .map(entry => join(entry.parentPath, entry.name).slice(store.workspacePath(id).length + 1))
    .sort()
  return { store, id, result, screens, files, warnings: result.warnings }
}

test('an export becomes a project that holds what its pages need, and nothing else', async () => {
  const sourceDir = exported({
    'index.html':
      '<head><link rel="stylesheet" href="css/site.css"></head><script type="text/babel" src="app.jsx"></script>',
    'About.htm': '<p>about',
    'about.html': '<p>about',
    'css/site.css': 'p{background:url(img/a.png)}',
    'img/a.png': 'a',
    'img/unused.png': 'b',
    'app.jsx': 'const App = () => <img src="img/b.png"/>',
    'img/b.png': 'c',
    'CLAUDE.md': '# Rules\n## Tone\nCalm.\n',
    'deep/page.html': '<p>',
  })
  const { store, id, result, screens, files } = await imported(sourceDir)
  expect(files).toEqual([
    'About.htm',
    'CLAUDE.md',
    'DESIGN.md',
    '_imported/js/app.js',
    '_imported/react-shim.js',
    '_imported/src/app.jsx',
    'about.html',
    'css/site.css',
    'img/a.png',
    'img/b.png',
    'index.html',
  ])
  expect(result).toMatchObject({ screens: 3, canvases: 0, copiedFiles: 3, warnings: [] })
  expect(result.set).toMatchObject({
    name: 'Acme site',
    origin: 'import',
    workspaceSlug: 'acme',
    headCheckpoint: 1,
  })
  expect(screens.map(screen => [screen.id, screen.name, screen.x, screen.width, screen.height])).toEqual([
    ['screen-about', 'About', 0, 1440, 900],
    ['screen-about-1', 'about', 1480, 1440, 900],
    ['screen-index', 'index', 2960, 1440, 900],
  ])
  const [checkpoint] = listWorkspaceCheckpoints(store, id)
  expect(JSON.parse(checkpoint!.receipt)).toEqual({
    schemaVersion: 1,
    kind: 'design-import',
    source: 'Acme site (2)',
    pages: ['About.htm', 'about.html', 'index.html'],
    canvases: 0,
    copiedFiles: 3,
    copiedBytes: result.copiedBytes,
    warnings: [],
  })
})

test('files are found from where they are named, or from the root that the export stands for', async () => {
  const { files, warnings } = await imported(
    exported({
      'index.html': `<link rel=stylesheet crossorigin href=/css/site.css?v=3><script type="module" src="/js/app.js"></script>
        <script src="/gone.js"></script><link rel="stylesheet" href="https://cdn.example/look.css"><p>Change 'settings.json'</p><img srcset="img/small.png 1x, img/large%20one.png 2x"><a href="/about.css">`,
      'css/site.css': '@import "parts/type.css"; p { background: url(../img/back.png) }',
      'css/parts/type.css': '@font-face { src: url("../../fonts/own.woff2") } p { mask: url(none.svg) }',
      'js/app.js': `import './part.mjs'; const icon = '/img/icon.svg'; say('Change settings.json')`,
      'js/part.mjs': `import('../js/later.js'); draw('img/drawn.png')`,
      ...Object.fromEntries(
        ['img/small.png', 'img/large one.png', 'img/back.png', 'img/icon.svg', 'img/drawn.png'].map(file => [
          file,
          'x',
        ]),
      ),
      'fonts/own.woff2': 'x',
      'js/later.js': '',
      'unused.png': 'x',
    }),
  )
  expect(files).toEqual([
    'DESIGN.md',
    'css/parts/type.css',
    'css/site.css',
    'fonts/own.woff2',
    'img/back.png',
    'img/drawn.png',
    'img/icon.svg',
    'img/large one.png',
    'img/small.png',
    'index.html',
    'js/app.js',
    'js/later.js',
    'js/part.mjs',
  ])
  expect(warnings).toEqual([
    'Left out remote style sheet (the studio blocks the network): https://cdn.example/look.css',
    'Removed remote script (the studio blocks the network): /gone.js',
    '1 referenced file(s) not present in the export (first: css/parts/none.svg)',
  ])
})

test.each([
  ['as it is', (path: string) => `./${path}`],
  ['encoded', encodeURI],
])('a page that a browser saved brings its files, which are named by its title, %s', async (_, written) => {
  const title = "Räder & Söhne – it's new, really (2)"
  const at = (file: string) => escapeHtml(written(`${title}_files/${file}`))
  const page = `<link rel="stylesheet" href="${at('site.css')}"><style>h1 { background: url("${written(`${title}_files/h1.png`)}") }</style>
    <img src="${at('van.png')}" srcset="https://a.example/van.png 1x, /van-2.png 2x" alt="A &amp; B">
    <picture><source srcset="https://a.example/shop.webp"><img src="${at('shop.png')}"></picture>
    <p style="background: url(&quot;${at('p.png')}&quot;)">`
  const names = ['h1.png', 'p.png', 'shop.png', 'site.css', 'van.png'].map(file => `${title}_files/${file}`)
  const brought = await imported(
    exported({ [`${title}.html`]: page, ...Object.fromEntries(names.map(name => [name, ''])) }),
  )
  expect(brought.files).toEqual(['DESIGN.md', `${title}.html`, ...names])
  expect(brought.warnings).toEqual([])
  const saved = readFileSync(brought.store.workspacePath(brought.id, `${title}.html`), 'utf8')
  expect(saved).toContain(`<img src="${at('van.png').replaceAll('&#39;', "'")}" srcset="" alt="A &amp; B">`)
  expect(saved).toContain('<picture><source srcset=""><img')
})

test('a build for a folder of its host finds its files there', async () => {
  const { files, warnings } = await imported(
    exported({
      'index.html': `<script type="module" crossorigin src="/team/app/assets/index.js"></script>
        <link rel="stylesheet" href="/team/app/assets/index.css"><img src="/icon.svg"><a href="/team/app/about.html">`,
      'assets/index.js': `import './part.js'; draw('/team/app/hero.png')`,
      'assets/part.js': '',
      'assets/index.css': 'p { background: url(./back.png) }',
      ...{ 'assets/back.png': 'x', 'hero.png': 'x', 'icon.svg': 'x', 'unused.png': 'x' },
    }),
  )
  expect(files).toEqual([
    'DESIGN.md',
    'icon.svg',
    'index.html',
    ...['assets/back.png', 'assets/index.css', 'assets/index.js', 'assets/part.js', 'hero.png'].map(
      file => `team/app/${file}`,
    ),
  ])
  expect(warnings).toEqual([])
})

test('nothing outside the export is read, and nothing but the tree is written', async () => {
  const links = [
    ...['../secret.css', 'linked/secret.css', 'link.css', '.git/hook.js', 'a/../../secret.css'],
    ...['a/../_imported/react-shim.js', 'pages.json', 'a/../kept.css'],
  ]
    .map(path => `<link href="${path}">`)
    .join('')
  const sourceDir = exported({
    'index.html': `<script type="text/babel" src="../secret.jsx"></script>${links}`,
    '../secret.jsx': 'const a = 1',
    '../secret.css': 'secret',
    '.git/hook.js': 'x',
    'pages.json': '{}',
    'kept.css': 'kept',
    '_imported/react-shim.js': 'forged',
  })
  symlinkSync(join(sourceDir, '..'), join(sourceDir, 'linked'))
  symlinkSync(join(sourceDir, '../secret.css'), join(sourceDir, 'link.css'))
  symlinkSync(join(sourceDir, 'index.html'), join(sourceDir, 'linked.html'))
  const first = await imported(sourceDir)
  expect(first.warnings).toEqual([
    'Script not found in export: ../secret.jsx',
    '5 referenced file(s) not present in the export (first: ../secret.jsx)',
    'Skipped pages.json: the studio keeps its own file under this name.',
    expect.stringMatching(/^index\.html uses <script type="text\/babel">/),
  ])

  writeFiles(sourceDir, {
    'index.html': links,
  })
  const { files, warnings } = await imported(sourceDir)
  expect(files).toEqual(['DESIGN.md', 'index.html', 'kept.css'])
  expect(warnings).toEqual([
    '4 referenced file(s) not present in the export (first: ../secret.css)',
    'Skipped pages.json: the studio keeps its own file under this name.',
  ])
})

const sections: CanvasSection[] = [
  {
    id: 'flow',
    artboards: ['one', 'two'].map(id => ({ id, label: id, width: 390, height: 844 })),
    notes: [],
  },
]
const canvasExport = (more = {}) =>
  exported({
    'a.html': '<p>',
    'board.html': '<script type="text/babel" src="canvas.jsx"></script>',
    'canvas.jsx': HARNESS,
    'z.html': '<p>',
    ...more,
  })

test('each artboard of a canvas page becomes a screen', async () => {
  const states: unknown[] = []
  const probe = async (_root: string, _file: string, state: unknown) => {
    states.push(state)
    return sections
  }
  const sourceDir = canvasExport({ '.design-canvas.state.json': '{"a":1}' })
  const { screens, files, result } = await imported(sourceDir, { harness: 'harness', probe })
  expect(screens.map(({ name, x }) => [name, x])).toEqual([
    ['a', 0],
    ['one', 1480],
    ['two', 1910],
    ['z', 2340],
  ])
  expect([result.canvases, states]).toEqual([1, [{ a: 1 }]])
  expect(files).toEqual(
    expect.arrayContaining(['.design-canvas.state.json', '_imported/js/quorvane-canvas.js']),
  )
})

test('a canvas that can not be read stays one page, and says why', async () => {
  const sourceDir = canvasExport({ '.design-canvas.state.json': '{' })
  const { screens, warnings } = await imported(sourceDir, { harness: 'harness' })
  expect(screens).toHaveLength(3)
  expect(warnings).toEqual([
    '.design-canvas.state.json could not be read; artboards keep their source order and labels.',
    'board.html: the canvas could not be read (no canvas reader is available); it stays one page.',
  ])
})

test('pages are as high as they were measured, within bounds', async () => {
  const sourceDir = exported({ 'a.html': '', 'b.html': '', 'c.html': '' })
  const measure = async () => ({ 'screen-a': 30_000, 'screen-b': 500, 'screen-c': 1200.5 })
  const { screens } = await imported(sourceDir, { measure })
  expect(screens.map(screen => screen.height)).toEqual([16_000, 900, 1200.5])
  const failing = await imported(sourceDir, { measure: () => Promise.reject(new Error('no browser')) })
  expect(failing.warnings).toEqual(['Height measurement failed — frames default to 900px: no browser'])
})

test('a file too large for a checkpoint is made smaller, or left out', async () => {
  const noise = { mean: 128, sigma: 60, type: 'gaussian' } as const
  const large = await sharp({ create: { width: 1900, height: 1900, channels: 3, background: 'red', noise } })
    .png()
    .toBuffer()
  expect(large.length).toBeGreaterThan(10 * MIB)
  const sourceDir = exported({
    'a.html': '"a.png" "b.gif" "huge.png"',
    'a.png': large,
    'b.gif': '',
    'huge.png': '',
  })
  truncateSync(join(sourceDir, 'b.gif'), 12 * MIB)
  truncateSync(join(sourceDir, 'huge.png'), 200 * MIB)
  const { files, warnings } = await imported(sourceDir)
  expect(files).toEqual(['DESIGN.md', 'a.html', 'a.png'])
  expect(warnings).toEqual([
    expect.stringMatching(/^Optimized a\.png from 1\dMB to \dMB for the checkpoint\.$/),
    "Skipped b.gif (12MB) — over the checkpoint's 10MB per-file cap.",
    "Skipped huge.png (200MB) — over the checkpoint's 10MB per-file cap.",
  ])
})

test.each<[string, () => string, Partial<DesignImport>, string]>([
  ['no folder', () => join(temporaryFolder(), 'none'), {}, 'Import source is not a directory'],
  [
    'no page',
    () => exported({ 'deep/a.html': '' }),
    {},
    'No HTML pages found at the top of the export folder',
  ],
  [
    'a page that does not compile',
    () => exported({ 'a.html': '<script type="text/babel">const a = <p></script>' }),
    {},
    "a.html: JSX transpile failed (a-inline): JSX element 'p' has no corresponding closing tag.",
  ],
  [
    'pages beyond the budget',
    () => exported({ 'a.html': `"b.css"<style>${' '.repeat(21 * MIB)}</style>`, 'b.css': 'x'.repeat(2048) }),
    {},
    'Export references 42MB — over the 40MB checkpoint budget. Heaviest: b.css (2KB)',
  ],
  ['a canvas without its harness', canvasExport, {}, 'The Quorvane canvas harness is unavailable'],
])('%s leaves no project behind', async (_, source, more, message) => {
  const store = new WorkspaceStore(temporaryFolder())
  const failure = importDesignExport({ store, workspaceSlug: 'acme', sourceDir: source(), ...more })
  await expect(failure).rejects.toThrow(message)
  expect(readdirSync(join(store.root, 'sets'))).toEqual([])
})

test('a page is added and deleted, each as one checkpoint', async () => {
  const { store, id } = await imported(
    exported({
      'home.html': '<link rel="stylesheet" href="home.css">',
      'home.css': '',
      'styles.css': 'p{}',
      'b.html': '"styles.css"',
    }),
  )
  const first = await addImportedPage(store, id, ' Pricing / "Plans" ')
  expect(first).toEqual({ screenId: 'screen-pricing-plans', fileName: 'Pricing - -Plans-.html' })
  expect((await addImportedPage(store, id, ' Pricing / "Plans" ')).fileName).toBe('Pricing - -Plans- 2.html')
  expect((await addImportedPage(store, id, '.')).fileName).toBe('Untitled Page.html')

  await deleteImportedPage(store, id, 'screen-home')
  const set = store.requireSet(id)
  expect(set.screens.map(screen => screen.sourcePath)).toEqual([
    'b.html',
    'Pricing - -Plans- 2.html',
    'Pricing - -Plans-.html',
    'Untitled Page.html',
  ])
  expect(readdirSync(store.workspacePath(id))).not.toContain('home.css')
  const checkpoints = listWorkspaceCheckpoints(store, id)
  expect(checkpoints.map(checkpoint => checkpoint.instruction).slice(1)).toEqual([
    'Add page "Pricing - -Plans-"',
    'Add page "Pricing - -Plans-"',
    'Add page "Untitled Page"',
    'Delete page "home"',
  ])
  expect(readdirSync(join(store.root, 'sets'))).toEqual([id])
  expect([...readAcceptedWorkspaceProjections(store, id).values()].join()).not.toContain(store.root)
  expect(JSON.parse(checkpoints.at(-1)!.receipt)).toEqual({
    schemaVersion: 1,
    kind: 'delete-page',
    sourcePath: 'home.html',
  })
})

test.each([
  ['links it', '<link rel="stylesheet" href="./index.css?v=2">'],
  ['reaches it through another stylesheet', '<link rel="stylesheet" href="css/about.css">'],
])('a deleted page leaves its stylesheet to a page that %s', async (_, about) => {
  const { store, id } = await imported(
    exported({
      'index.html': '<link rel="stylesheet" href="index.css">',
      'index.css': 'p{}',
      'about.html': about,
      'css/about.css': '@import url(../index.css);',
    }),
  )
  await deleteImportedPage(store, id, 'screen-index')
  const left = readdirSync(store.workspacePath(id)).filter(name => name.startsWith('index'))
  expect(left).toEqual(['index.css'])
})

test('a deleted page leaves a shared stylesheet that is named as a second download', async () => {
  const page = '<link rel="stylesheet" href="shop (1).css">'
  const { store, id } = await imported(
    exported({ 'shop (1).html': page, 'shop (1).css': 'p{}', 'about.html': page }),
  )
  await deleteImportedPage(store, id, 'screen-shop-1')
  expect(readdirSync(store.workspacePath(id)).filter(name => name.startsWith('shop'))).toEqual([
    'shop (1).css',
  ])
})

test('a version holds what the import brought, whatever its folders are called', async () => {
  const brought = { 'node_modules/kit/kit.css': 'p{}', 'projections/2030.svg': '<svg/>' }
  const page = '<link rel="stylesheet" href="node_modules/kit/kit.css"><img src="projections/2030.svg">'
  const { store, id } = await imported(exported({ 'index.html': page, ...brought }))
  const now = () => Object.keys(brought).map(path => readFileSync(store.workspacePath(id, path), 'utf8'))
  writeFiles(store.workspacePath(id), { 'node_modules/kit/kit.css': 'p{color:red}' })
  await addImportedPage(store, id, 'Pricing')
  restoreWorkspaceCheckpoint(store, id, 1)
  expect(now()).toEqual(['p{}', '<svg/>'])

  // As an earlier release recorded it.
  const older = commitWorkspace(store, id, {
    instruction: 'Older',
    receipt: '',
    reviewStatus: 'unreviewed',
    screens: [],
    projectionDocuments: {},
    sourceDocuments: { 'projections/2030.svg': Buffer.from('<svg/>') },
  })
  restoreWorkspaceCheckpoint(store, id, older.n)
  expect(now()).toEqual(['p{}', '<svg/>'])
})

test('an open draft keeps its pages, and a page that can not be committed changes nothing', async () => {
  const { store, id, files } = await imported(exported({ 'a.html': '<p>', 'b.html': '<p>' }))
  store.beginDraft(id, 'Change it')
  const refusal = 'Finish the current design draft before organizing pages'
  await expect(addImportedPage(store, id, 'c')).rejects.toThrow(refusal)
  await expect(deleteImportedPage(store, id, 'screen-a')).rejects.toThrow(refusal)

  store.restoreDraft(id, null)
  await expect(deleteImportedPage(store, id, 'screen-c')).rejects.toThrow('Page not found')
  writeFiles(store.workspacePath(id), { 'pages.json': '{}' })
  const broken = 'pages.json must contain a pages array'
  await expect(addImportedPage(store, id, 'c')).rejects.toThrow(broken)
  await expect(deleteImportedPage(store, id, 'screen-a')).rejects.toThrow(broken)
  expect(readdirSync(store.workspacePath(id)).sort()).toEqual([...files, 'pages.json'].sort())

  // A turn that begins while the page is built keeps its draft.
  writeFiles(store.workspacePath(id), { 'pages.json': '{"pages":[]}' })
  const adding = addImportedPage(store, id, 'c')
  expect(readdirSync(store.workspacePath(id)).sort()).toEqual([...files, 'pages.json'].sort())
  store.beginDraft(id, 'Change it')
  await expect(adding).rejects.toThrow(refusal)
  expect(store.requireSet(id).draft?.status).toBe('editing')
})

test('only imported projects have such pages', async () => {
  const store = new WorkspaceStore(temporaryFolder())
  const { id } = store.createSet('Shop')
  await expect(addImportedPage(store, id, 'a')).rejects.toThrow('Blank pages are an imported-project feature')
  await expect(deleteImportedPage(store, id, 'a')).rejects.toThrow(
    'Page deletion is an imported-project feature',
  )
})
