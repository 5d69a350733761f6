/*
 * Checks page manifests, how they are applied to screens, saving them, and the lists and version
 * histories that result. Parsing, applying and id making are tested on literal data. The other
 * tests work on a project from newProject: they write to its tree, commit screens as checkpoints,
 * and then look at the files, the head checkpoint or the listed pages. Checkpoints are numbered
 * from 1 in the order of commits and saves, and many expectations count on that.
 */
import { symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { MEDIA } from '@shared/studio/media.ts'
import type { WorkspacePage } from '@shared/studio/page.ts'
import { expect, test } from 'vitest'
import { probeCanvas } from '../canvases/registry.ts'
import { listWorkspaceCheckpoints } from '../checkpoints/reads.ts'
import { restoreWorkspaceCheckpoint } from '../checkpoints/restore.ts'
import { discoverImportedScreens } from '../screens/discover.ts'
import { newProject, screen, temporaryFolder } from '../testing/project.ts'
import { applyWorkspacePages } from './apply-pages.ts'
import { STUDIO_PAGE_GUIDANCE } from './page-guidance.ts'
import { listVersions } from './page-history.ts'
import { listWorkspacePages, readWorkspaceProjection } from './page-list.ts'
import { parseWorkspacePages, readWorkspacePages, uniquePageId } from './page-manifest.ts'
import { saveWorkspacePages } from './save-pages.ts'

/**
 * A valid page that each case spoils in one respect through `more`. Its two sources show both
 * accepted forms, one in `screens/` and one at the root.
 */
const page = (more: object = {}) => ({
  id: 'home',
  name: 'Home',
  screens: ['screens/A.tsx', 'B.html'],
  ...more,
})
const parse = (...pages: object[]) => parseWorkspacePages(JSON.stringify({ pages }))
const phone = { platform: 'mobile', width: 390, height: 844 } as const

const IDENTITY = 'Each page needs a unique stable id, a name, and a screens list'
const SOURCE = 'Each page screen must be a unique existing screen source path'
// Each row pairs a message with the pages that provoke it. In the second row the empty screens
// list is fine and the repeated id is the fault; in the fourth the ids differ, but both pages
// claim `screens/A.tsx`.
test.each<[string, object[]]>([
  [IDENTITY, [page({ id: 'Home' })]],
  [IDENTITY, [page(), page({ screens: [] })]],
  [IDENTITY, [page({ name: ' ' })]],
  [SOURCE, [page(), page({ id: 'two', screens: ['screens/A.tsx'] })]],
  [SOURCE, [page({ screens: ['screens/parts/A.tsx'] })]],
  [SOURCE, [page({ screens: ['screens/A.md'] })]],
  ['Viewport must contain a platform, width and height', [page({ viewport: null })]],
  ['Page viewports must map screen sources to viewport settings', [page({ viewports: [] })]],
  ['Viewport settings reference a screen outside this page', [page({ viewports: { 'C.html': phone } })]],
  ['Device settings reference a screen outside this page', [page({ devices: { 'C.html': {} } })]],
  ['Board fields must be objects', [page({ board: null })]],
  [
    'Board references a screen outside this page: C.html',
    [page({ board: { notes: [{ text: 'N', screen: 'C.html' }] } })],
  ],
])('says "%s" about pages %j', (refusal, pages) => {
  expect(() => parse(...pages)).toThrow(refusal)
  // A valid page comes back whole, including `colour`, which the parser doesn't know.
  expect(parse(page({ colour: 'red', viewport: phone }))).toEqual([page({ colour: 'red', viewport: phone })])
})

test('reads a page manifest that is a small regular file', () => {
  const root = temporaryFolder()
  expect(readWorkspacePages(root)).toEqual([])
  // Trailing spaces leave the JSON valid, so the files differ in size alone.
  const text = (bytes: number) => '{"pages":[]}'.padEnd(bytes)
  // 256 × 1024 is 262144, the largest size accepted; the next write is one byte over.
  writeFileSync(join(root, 'pages.json'), text(262144))
  expect(readWorkspacePages(root)).toEqual([])
  writeFileSync(join(root, 'pages.json'), text(262145))
  expect(() => readWorkspacePages(root)).toThrow('pages.json must be a regular file smaller than 256 KiB')
  const linked = temporaryFolder()
  // The link's target is too large by now, but lstat reports the link's own size, so this refusal
  // comes from its not being a regular file.
  symlinkSync(join(root, 'pages.json'), join(linked, 'pages.json'))
  expect(() => readWorkspacePages(linked)).toThrow('pages.json must be a regular file smaller than 256 KiB')
  // All three are valid JSON, so it's the shape check that refuses them and not JSON.parse.
  for (const other of ['[]', 'null', '{"pages":{}}'])
    expect(() => parseWorkspacePages(other)).toThrow('pages.json must contain a pages array')
})

// The rows cover a letter outside a to z, a name with no usable character, and a name whose first
// two ids are taken.
test.each([
  ['Über uns', [], 'ber-uns'],
  ['!?', [], 'page'],
  ['Checkout', ['checkout', 'checkout-2'], 'checkout-3'],
])('makes a page id from "%s"', (name, taken, id) => {
  expect(uniquePageId(name, taken)).toBe(id)
})

test('applies pages: artboards first, then unpaged screens, then pages in flow order', () => {
  const raised = screen('A', { height: 1200, viewport: phone, device: { platform: 'android' } })
  const board = { sections: [{ id: 's', title: 'S', screens: [{ screen: 'screens/A.tsx' }] }] }
  // A, B and C are ordinary screens and D is an artboard. The page lists C before A, against their
  // order here, so the result shows which order counts.
  const screens = [raised, screen('B'), screen('C'), screen('D', { artboard: { section: 's', id: 'd' } })]
  const apply = (more: Partial<WorkspacePage>) =>
    applyWorkspacePages(screens, [
      { id: 'p', name: 'P', screens: ['screens/C.tsx', 'screens/A.tsx'], ...more },
    ])
  const applied = apply({ viewport: phone, board })
  expect(applied.map(({ name }) => name)).toEqual(['D', 'B', 'C', 'A'])
  // A keeps its raised height of 1200, as the page's viewport equals its own. The page sets no
  // device, so the android one isn't expected back, and the board now refers to A by screen id
  // instead of source path.
  expect(applied[3]).toEqual({
    ...screen('A', { height: 1200, viewport: phone }),
    page: {
      id: 'p',
      name: 'P',
      board: { sections: [{ id: 's', title: 'S', screens: [{ screen: 'screen-a' }] }] },
    },
  })
  // Unlike above, this viewport differs from the screen's own, and its height replaces 1200.
  expect(apply({ viewport: { ...phone, height: 900 } })[3]!.height).toBe(900)
  const web = { ...phone, platform: 'web' } as const
  // On the web platform a phone device becomes `none`, while a browser is kept.
  expect(apply({ viewport: web, device: { platform: 'ios' } })[3]!.device).toEqual({ platform: 'none' })
  expect(apply({ viewport: web, device: { platform: 'browser' } })[3]!.device).toEqual({
    platform: 'browser',
  })
  expect(() => apply({ screens: ['x.html'] })).toThrow('Page "P" references a missing screen: x.html')
  // D's source is known, so the refusal differs from the one for a missing screen.
  expect(() => apply({ screens: ['screens/D.tsx'] })).toThrow('Page "P" can\'t list an imported canvas')
})

/**
 * Artboards made here share one source, so removing a screen needn't remove its file.
 */
const artboard = (id: string) => ({ sourcePath: 'Canvas.html', artboard: { section: 's', id } })

test('saves an organisation of pages without other edits, and removes a source with its last screen', () => {
  const { store, id, commit, write, read, files } = newProject({
    'Canvas.html': 'canvas',
    'screens/A.tsx': 'a',
    'notes.md': 'old',
  })
  commit([screen('A'), screen('X', artboard('x')), screen('Y', artboard('y')), screen('Z', artboard('z'))])
  // This edit must neither block the save nor enter the history. `old` has 3 bytes and `unsaved`
  // has 7, so the byte count checked below tells which one was recorded.
  write({ 'notes.md': 'unsaved' })
  const pages = [{ id: 'empty', name: 'Later', screens: [], colour: 'red' } as WorkspacePage]
  // Y and Z still come from Canvas.html, so it has to stay.
  saveWorkspacePages(store, id, pages, ['screen-x'])
  expect(files()).toContain('Canvas.html')
  // With the last two artboards gone nothing uses the canvas, and its file goes too.
  saveWorkspacePages(store, id, pages, ['screen-y', 'screen-z'])
  expect(files()).toEqual(['notes.md', 'pages.json', 'screens/A.tsx'])
  expect(read('pages.json')).toContain('"colour": "red"')
  const head = listWorkspaceCheckpoints(store, id).at(-1)!
  // One commit and two saves make this the third checkpoint.
  expect(head).toMatchObject({ n: 3, instruction: 'Update design page organization' })
  expect(Object.keys(head.files)).toEqual(['notes.md', 'pages.json', 'screens/A.tsx'])
  expect(head.files['notes.md']!.bytes).toBe(3)
  expect(Object.keys(head.projections)).toEqual(['screen-a'])
})

test('an artboard that was removed stays away, also when its canvas is read again', async () => {
  const { store, id, tree, commit, write, files } = newProject({
    'Canvas.html': 'canvas',
    'canvas.html': 'other',
  })
  // The ids `x` and `x ` differ by a space and the two canvases by the case of one letter, so
  // screen ids built from them could easily clash.
  const artboards = ['x', 'x ', 'z'].map(id => ({ id, label: id, width: 390, height: 844 }))
  const probe = async () => [{ id: 's', artboards, notes: [] }]
  for (const page of ['Canvas.html', 'canvas.html']) await probeCanvas(probe, tree, page, undefined, [])
  const discover = () => discoverImportedScreens(tree, store.requireSet(id).screens, MEDIA.web)
  const names = () => discover().map(screen => `${screen.page?.id} ${screen.id}`)
  const [first, second, ...others] = names()
  expect(first).toBe('canvas-canvas screen-canvas--s--x')
  expect(others).toHaveLength(4)
  // Two canvases with three artboards each have to give six different names.
  expect(new Set(names()).size).toBe(6)

  commit(discover())
  saveWorkspacePages(store, id, [], ['screen-canvas--s--x'])
  expect(names()).toEqual([second, ...others])
  // Both canvases change and are probed again, because a removal has to outlast a fresh reading of
  // the canvas.
  write({ 'canvas.html': 'changed', 'Canvas.html': 'changed' })
  for (const page of ['Canvas.html', 'canvas.html']) await probeCanvas(probe, tree, page, undefined, [])
  expect(names()).toEqual([second, ...others])

  commit(discover())
  const shown = discover().filter(screen => screen.sourcePath === 'canvas.html')
  // Removing all the remaining screens of `canvas.html` at once leaves its source unused.
  saveWorkspacePages(
    store,
    id,
    [],
    shown.map(screen => screen.id),
  )
  expect(files().filter(path => /canvas/i.test(path))).toHaveLength(2)
  // Checkpoint 1 was committed before either removal, so going back to it brings all six artboards
  // back.
  restoreWorkspaceCheckpoint(store, id, 1)
  expect(names()).toHaveLength(6)
})

test('an artboard that is new on its canvas is called by its own name, whatever a deleted one was called', async () => {
  const { store, id, tree, commit, write } = newProject()
  // Redraws the canvas with the given artboards, commits what is discovered, and returns the names
  // in the order the set holds them. Without ids the canvas has no artboards.
  const draw = async (...ids: string[]) => {
    write({ 'Board.html': ids.join() })
    const artboards = ids.map(id => ({ id, label: id, width: 390, height: 844 }))
    await probeCanvas(async () => [{ id: 's', artboards, notes: [] }], tree, 'Board.html', undefined, [])
    commit(discoverImportedScreens(tree, store.requireSet(id).screens, MEDIA.web))
    return store.requireSet(id).screens.map(({ name }) => name)
  }
  await draw('a', 'b')
  store.patchScreenMetadata(id, 'screen-board--s--b', { name: 'Basket' })
  // The given name follows the artboard's id and not its position.
  expect(await draw('b', 'a')).toEqual(['Basket', 'a'])
  // A canvas without artboards is shown as one screen named after its file.
  expect(await draw()).toEqual(['Board'])
  // `b` still gets its given name back after the canvas was empty for one commit.
  expect(await draw('a', 'b')).toEqual(['a', 'Basket'])
  expect(await draw('a')).toEqual(['a'])
  // This time `a` stayed while `b` was gone, so `b` returns as a new artboard under its own label.
  expect(await draw('a', 'b')).toEqual(['a', 'b'])
})

test('refuses to organise pages over unsaved work, and puts everything back when it can not finish', () => {
  const { store, id, commit, write, read, files } = newProject({ 'screens/A.tsx': 'a' })
  commit([screen('A')])
  const save = () => saveWorkspacePages(store, id, [], ['screen-a'])
  // Saving while the lock is held fails. The save would have removed the screen's source and added
  // pages.json, so the next two checks show that neither happened.
  store.withProjectManifestLock(id, () => expect(save).toThrow('Workspace checkpoint conflict'))
  expect(files()).toEqual(['screens/A.tsx'])
  expect(read('screens/A.tsx')).toBe('a')
  // The save would delete this very file, which is why an edit to it blocks the save, while the
  // edit to `notes.md` in an earlier test didn't.
  write({ 'screens/A.tsx': 'b' })
  expect(save).toThrow('Save or restore the current page source changes before organizing pages')
  // The source is still edited, but an open draft is noticed first and changes the message.
  store.beginDraft(id, 'x')
  expect(save).toThrow('Finish the current design draft before organizing pages')
})

test('lists screens with their histories and empty pages', () => {
  const { store, id, commit, write } = newProject()
  // Nothing has been committed, so there is no head to list from.
  expect(listWorkspacePages(store, id)).toEqual([])
  write({ 'pages.json': JSON.stringify({ pages: [{ id: 'later', name: 'Later', screens: [] }] }) })
  const onPage = { id: 'p', name: 'P' }
  // Home and Paged get the same document each time, so their histories must come out equal
  // although only one is on a page.
  const render = (document: string, name = 'Home') =>
    commit(
      [
        screen(name, { id: 'screen-home' }),
        screen('Paged', { page: onPage, width: 400 }),
        screen('HomeDark'),
      ],
      {
        projectionDocuments: { 'screen-home': document, 'screen-paged': document, 'screen-homedark': '' },
      },
    )
  // The document changes at the third and the fifth checkpoint. B is therefore listed as number 4,
  // its latest, but dated by the third, where it began.
  const checkpoints = ['A', 'A', 'B', 'B', 'A'].map(document => render(document))
  // Patched after the last commit, so only the working set holds this name and position, and the
  // list has to take them from there.
  store.patchScreenMetadata(id, 'screen-home', { name: 'Start', x: 7 })
  const [home, paged, dark, empty] = listWorkspacePages(store, id)
  // Each at its latest checkpoint; the first one came back last.
  const history = [
    { n: 4, at: checkpoints[2]!.at, active: false },
    { n: 5, at: checkpoints[4]!.at, active: true },
  ]
  expect(home).toMatchObject({
    name: 'Start',
    x: 7,
    device: { platform: 'ios' },
    updatedAt: checkpoints[4]!.at,
  })
  expect(listVersions(store, id, home!.id)).toMatchObject(history)
  expect(listVersions(store, id, paged!.id)).toMatchObject(history)
  expect(listVersions(store, id, empty!.id)).toEqual([])
  expect(dark!.colorModes).toEqual({ light: 'screen-home', dark: 'screen-homedark' })
  // pages.json was the same in all five checkpoints, so the empty page dates from the first.
  expect(empty).toMatchObject({
    id: 'page:later',
    projectionKind: 'empty-page',
    width: 390,
    updatedAt: checkpoints[0]!.at,
  })
  expect(readWorkspaceProjection(store, id, 'screen-home')).toBe('A')
  expect(() => readWorkspaceProjection(store, id, 'screen-x')).toThrow('Workspace screen not found')
  // The broken manifest is committed, so it's the head's own; listing still works and just lacks
  // the empty page.
  write({ 'pages.json': '{' })
  render('A')
  expect(listWorkspacePages(store, id).map(({ projectionKind }) => projectionKind)).not.toContain(
    'empty-page',
  )
})

test('a picture that is replaced under its name makes a version of the screens that show it', () => {
  // Home reaches the picture through `lib/logo.tsx`, so the change has to be found across two
  // imports. Cart imports nothing.
  const { store, id, commit, write } = newProject({
    'screens/Home.tsx': `import { Logo } from '../lib/logo'`,
    'screens/Cart.tsx': '',
    'lib/logo.tsx': `import logo from './logo.png'`,
    'lib/logo.png': 'old',
  })
  const save = () => commit([screen('Home'), screen('Cart')])
  save()
  write({ 'lib/logo.png': 'new' })
  save()
  // Neither screen imports this file, so the third checkpoint adds no version.
  write({ 'notes.md': 'Other' })
  save()
  const versions = (page: string) => listVersions(store, id, page).map(({ n }) => n)
  // Home's second version begins at checkpoint 2 and is listed at its latest, 3. Cart never
  // changed, so it has one version, also listed at 3.
  expect([versions('screen-home'), versions('screen-cart')]).toEqual([[1, 3], [3]])
})

test('a version says which other pages going back to it changes, and which it removes', () => {
  const { store, id, commit, write } = newProject()
  // Commits one screen for each document and an empty page for each name in `blank`. Cart sits on
  // a page called Buy, so the texts must speak of Buy.
  const show = (documents: Record<string, string>, ...blank: string[]) => {
    const pages = blank.map(name => ({ id: name.toLowerCase(), name, screens: [] }))
    write({ 'pages.json': JSON.stringify({ pages }) })
    return commit(
      Object.keys(documents).map(name =>
        screen(name, name === 'Cart' ? { page: { id: 'buy', name: 'Buy' } } : {}),
      ),
      {
        projectionDocuments: Object.fromEntries(
          Object.entries(documents).map(([name, text]) => [`screen-${name.toLowerCase()}`, text]),
        ),
      },
    )
  }
  show({ Home: 'a', Cart: 'a', Old: 'a' })
  show({ Home: 'b', Cart: 'a' })
  show({ Home: 'b', Cart: 'b', Help: 'a' }, 'Later')
  // Renamed after the commit: the texts are expected to use the current name, Support, and not
  // Help.
  store.patchScreenMetadata(id, 'screen-help', { name: 'Support' })
  const effects = (pageId: string | null) =>
    listVersions(store, id, pageId).map(({ changes, removes }) => [changes, removes])
  const [removes, none] = ['Later and Support', [undefined, undefined]]
  // Home's older version is checkpoint 1. Going back there changes Cart from b to a and brings Old
  // back, while Later and Support didn't exist yet. Home isn't named, as only other pages are.
  expect(effects('screen-home')).toEqual([['Buy and Old', removes], none])
  // Cart's older version is listed at checkpoint 2, where Home already reads b and Old is already
  // gone, so nothing else changes.
  expect(effects('screen-cart')).toEqual([[undefined, removes], none])
  // With null the versions are those of the whole project, oldest first, and Home is named as
  // well.
  expect(effects(null)).toEqual([['Home, Buy, and Old', removes], ['Buy', removes], none])
})

test('a version removes no page whose screens it holds on another one', () => {
  const { store, id, commit } = newProject()
  const checkout = { page: { id: 'checkout', name: 'Checkout' } }
  const payment = { page: { id: 'payment', name: 'Payment' } }
  commit([screen('Cart', checkout), screen('Pay', checkout)])
  // Pay moves to a page of its own. Going back leaves Payment without screens, but Pay is still
  // held, on Checkout, so Payment counts as changed and not as removed.
  commit([screen('Cart', checkout), screen('Pay', payment)])
  expect(listVersions(store, id, null)[0]).toMatchObject({ changes: 'Checkout and Payment' })
  expect(listVersions(store, id, null)[0]).not.toHaveProperty('removes')
})

test('tells the author about pages in ten paragraphs with the official artboards', () => {
  expect(STUDIO_PAGE_GUIDANCE).toContain(
    '- iPhone: "viewport":{"platform":"mobile","width":390,"height":844}',
  )
  // The example is cut out of the guidance text and parsed, so the page that authors are shown has
  // to satisfy the real parser.
  const example = /An example page: (\{.*?\})\. All/.exec(STUDIO_PAGE_GUIDANCE)![1]!
  expect(parse(JSON.parse(example))).toHaveLength(1)
})
