import { mkdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { MEDIA } from '@shared/studio/media.ts'
import { expect, test } from 'vitest'
import { screen, temporaryFolder, writeFiles } from '../testing/project.ts'
import { darkModeCheckFor, workspaceScreenColorModes } from './color-modes.ts'
import { discoverImportedScreens, discoverWorkspaceScreens } from './discover.ts'
import { humanName, idStem, uniqueScreenId } from './names.ts'
import { applyWorkspacePreviewHeights, workspacePreviewSettings } from './screen-frame.ts'

test.each([
  ['OrderHistory.tsx', 'order-history', 'Order history'],
  ['order_history-final.tsx', 'order-history-final', 'Order history final'],
  ['Café.tsx', 'cafe', 'Café'],
  ['Écran.tsx', 'e-cran', 'Écran'],
  ['Screen2Detail.tsx', 'screen2-detail', 'Screen2 detail'],
  ['HTMLPage.tsx', 'htmlpage', 'Htmlpage'],
  ['Home.Alt.tsx', 'home-alt', 'Home.alt'],
  ['--.tsx', 'screen', 'Screen'],
])('names %s', (file, stem, name) => {
  expect([idStem(`screens/${file}`), humanName(`screens/${file}`)]).toEqual([stem, name])
})

test('gives clashing sources ids that stay the same', () => {
  const claimed = new Set(['screen-order-history'])
  const claim = () => uniqueScreenId('screen-order-history', 'screens/OrderHistory.tsx', claimed)
  expect(claim()).toBe('screen-order-history-7c17b21a')
  claimed.add(claim())
  expect(claim()).toBe('screen-order-history-d2243b1d')
})

function tree(paths: string[], pages: object[] = []): string {
  const root = temporaryFolder()
  writeFiles(root, Object.fromEntries(paths.map(path => [path, ''])))
  if (pages.length) writeFiles(root, { 'pages.json': JSON.stringify({ pages }) })
  return root
}
const discover = (root: string, existing = [screen('Old')].slice(1)) =>
  discoverWorkspaceScreens(root, MEDIA.mobile, existing)
const page = (screens: string[], more: object = {}) => ({ id: 'p', name: 'P', screens, ...more })
const sources = (screens: { sourcePath: string }[]) => screens.map(({ sourcePath }) => sourcePath)

test.each<[string[], string[]]>([
  [[], []],
  [
    ['screens/Notes.md', 'screens/Old.htm', 'screens/parts/A.tsx', 'screens/Main.HTML'],
    ['screens/Main.HTML'],
  ],
  [['screens/Home.tsx', 'screens/HomeScreen.tsx'], ['screens/Home.tsx']],
  [['screens/checkout-page.tsx', 'screens/CheckoutView.tsx'], ['screens/CheckoutView.tsx']],
  [['screens/Home.html', 'screens/Home.tsx'], ['screens/Home.html']],
])('finds in %j the screens %j', (files, expected) => {
  expect(sources(discover(tree(files)))).toEqual(expected)
})

test('shows every source that a page names, each with an id of its own', () => {
  const files = ['screens/Home.tsx', 'screens/HomeScreen.tsx', 'screens/home.tsx']
  const found = discover(tree(files, [page(['screens/HomeScreen.tsx', 'screens/home.tsx'])]))
  expect(found.map(({ id }) => id)).toEqual([
    'screen-home',
    'screen-home-screen',
    expect.stringMatching(/^screen-home-[0-9a-f]{8}$/),
  ])
})

test('frames and places screens on one row', () => {
  const web = { platform: 'web', width: 1440, height: 900 }
  const files = ['screens/A.tsx', 'screens/B.tsx', 'screens/C.tsx']
  const found = discover(tree(files, [page(['screens/B.tsx'], { viewport: web })]))
  expect(found.map(({ name, x, width, height }) => [name, x, width, height])).toEqual([
    ['A', 0, 390, 844],
    ['C', 430, 390, 844],
    ['B', 860, 1440, 900],
  ])
  expect(found[2]!.device).toEqual({ platform: 'none' })
  const saved = screen('A', { width: 834, height: 1112 })
  const together = tree(files, [page(['screens/A.tsx', 'screens/B.tsx'])])
  expect(discover(together, [saved]).map(({ width }) => width)).toEqual([390, 834, 834])
})

test('refuses linked screens', () => {
  const root = tree(['a.tsx', 'screens/A.tsx'])
  symlinkSync(join(root, 'a.tsx'), join(root, 'screens', 'B.tsx'))
  expect(() => discover(root)).toThrow('Workspace screen symlinks are not allowed')
  const linked = tree([])
  symlinkSync(join(root, 'screens'), join(linked, 'screens'))
  expect(() => discover(linked)).toThrow('Workspace screen symlinks are not allowed')
})

test('keeps known imported pages where they are and adds new ones to the row', () => {
  const root = tree(['b.html', 'A.htm', '.hidden.html', 'screens/New.tsx'])
  mkdirSync(join(root, 'folder.html'))
  // A.htm comes first and would like the same id.
  const known = { ...screen('A'), sourcePath: 'b.html', x: 2000 }
  const found = discoverImportedScreens(root, [known], MEDIA.web)
  expect(found.map(({ sourcePath, x }) => [sourcePath, x])).toEqual([
    ['A.htm', 0],
    ['b.html', 2000],
    ['screens/New.tsx', 2430],
  ])
  expect(found[1]).toEqual(known)
  expect(new Set(found.map(({ id }) => id)).size).toBe(3)
})

const canvas = (artboards: object[]) => ({
  sections: [{ id: 'Sign up', title: 'Join', artboards, notes: ['Short'] }],
  sources: { 'Onboarding Flow.html': 'old' },
})
const artboard = (id: string) => ({ id, label: `Step ${id}`, width: 300, height: 600 })

test('splits an imported canvas into its artboards, also while its registry is stale', () => {
  const root = tree(['Onboarding Flow.html'])
  const registry = (artboards: object[]) =>
    writeFiles(root, { '.quorvane/canvases/onboarding-flow.json': JSON.stringify(canvas(artboards)) })
  registry([artboard('A'), artboard('a')])
  const found = discoverImportedScreens(root, [], MEDIA.web)
  expect(found.map(({ id, x }) => [id, x])).toEqual([
    ['screen-onboarding-flow--sign-up--a', 0],
    ['screen-onboarding-flow--sign-up--a-2', 340],
  ])
  expect(found[0]).toMatchObject({
    name: 'Step A',
    artboard: { section: 'Sign up', id: 'A' },
    page: {
      id: 'canvas-onboarding-flow',
      name: 'Onboarding Flow',
      board: { notes: [{ text: 'Short', screen: 'screen-onboarding-flow--sign-up--a' }] },
    },
  })
  const moved = { ...found[0]!, x: 900, y: 50 }
  expect(discoverImportedScreens(root, [moved], MEDIA.web).map(({ x, y }) => [x, y])).toEqual([
    [900, 50],
    [1240, 0],
  ])
  registry([])
  expect(sources(discoverImportedScreens(root, [], MEDIA.web))).toEqual(['Onboarding Flow.html'])
})

test('raises heights to what previews measured and never lowers them', () => {
  const heights = { 'screen-a': 1200, 'screen-b': 10, 'screen-c': Number.NaN }
  const raised = applyWorkspacePreviewHeights([screen('A'), screen('B'), screen('C')], heights)
  expect(raised.map(({ height }) => height)).toEqual([1200, 844, 844])
})

test('takes a requested size for one look only', () => {
  const root = tree(['screens/A.tsx'])
  const settings = (requested = {}) =>
    workspacePreviewSettings(root, 'screens/A.tsx', MEDIA.mobile, [], requested)
  expect(settings({ width: 1024 })).toEqual({ viewport: { width: 1024, height: 844 } })
  expect(settings()).toEqual({ viewport: { width: 390, height: 844 }, device: { platform: 'ios' } })
})

test('shows an imported page whole, laid out in its own window, at any width', () => {
  const root = tree(['a.html'])
  const long = { ...screen('A'), sourcePath: 'a.html', width: 1440, height: 2176 }
  const settings = (requested = {}) => workspacePreviewSettings(root, 'a.html', MEDIA.web, [long], requested)
  const whole = { least: 900, most: 16000 }
  expect(settings()).toMatchObject({ viewport: { width: 1440, height: 900 }, whole })
  expect(settings({ width: 390 })).toMatchObject({ viewport: { width: 390, height: 900 }, whole })
  expect(settings({ height: 844 })).not.toHaveProperty('whole')
})

const on = (id: string) => ({ page: { id, name: id } })
test.each([
  ['siblings', [screen('Home'), screen('HomeDark')], 'screen-home'],
  ['named siblings', [screen('Home-Light'), screen('Home-Dark')], 'screen-home-light'],
  [
    'the plain one before the light one',
    [screen('HomeLight'), screen('Home'), screen('HomeDark')],
    'screen-home',
  ],
  ['screens of different pages', [screen('Home', on('a')), screen('HomeDark', on('b'))], undefined],
  ['a suffix after the mode', [screen('Home'), screen('HomeDarkScreen')], undefined],
])('pairs light and dark: %s', (_, screens, light) => {
  const dark = screens.at(-1)!
  expect(workspaceScreenColorModes(screens).get(dark.id)?.light).toBe(light)
  expect(darkModeCheckFor(screens, dark.sourcePath)).toBe(light === undefined)
  expect(darkModeCheckFor(screens, 'unknown.tsx')).toBe(true)
})
