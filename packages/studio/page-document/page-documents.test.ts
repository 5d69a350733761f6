import { writeFileSync } from 'node:fs'
import path from 'node:path'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { describe, expect, test } from 'vitest'
import { scanTags } from '../html/tags.ts'
import { workingTree } from '../testing/working-tree.ts'
import { bundlePageEntry } from './bundle-page-entry.ts'
import { buildCanvasPageDocument, checkpointDocumentsForScreens } from './checkpoint-documents.ts'
import { hostMarkup } from './page-document.ts'
import { pageDocumentGroups } from './page-groups.ts'

const screen = (id: string, more: Partial<WorkspaceScreen> = {}): WorkspaceScreen => ({
  id,
  name: id,
  sourcePath: `screens/${id}.tsx`,
  x: 0,
  y: 0,
  width: 390,
  height: 844,
  ...more,
})
const SETTINGS = {
  id: 'settings',
  name: 'Settings',
  board: { connections: [{ from: 'account', to: 'lock', label: 'Lock' }] },
}
const HOME = { id: 'home', name: 'Home' }

test.each([
  ['no named pages', [screen('a'), screen('b')], { 'board:canvas': ['a', 'b'] }],
  [
    'named pages, in the order in which their screens first come',
    [
      screen('a', { page: SETTINGS }),
      screen('b', { page: HOME }),
      screen('c', { page: SETTINGS }),
      screen('loose'),
    ],
    { 'board:settings': ['a', 'c'], 'board:home': ['b'] },
  ],
  [
    'a page with one dark sibling',
    [
      screen('account-dark', { page: SETTINGS }),
      screen('account', { page: SETTINGS }),
      screen('lock', { page: SETTINGS }),
    ],
    { 'board:settings': ['account', 'lock'], 'board:settings:dark': ['account-dark', 'lock'] },
  ],
])('groups %s', (_, screens, expected) => {
  const groups = pageDocumentGroups(screens)
  expect(
    Object.fromEntries(groups.map(group => [group.key, group.screens.map(member => member.id)])),
  ).toEqual(expected)
})

test('the dark page names the dark screens as their light siblings', () => {
  const [, dark] = pageDocumentGroups([
    screen('account', { page: SETTINGS, name: 'Account' }),
    screen('account-dark', { page: SETTINGS, name: 'Account (dark)' }),
    screen('lock', { page: SETTINGS }),
  ])
  expect(dark?.screens.map(member => member.name)).toEqual(['Account', 'lock'])
  expect(dark?.board?.connections).toEqual([{ from: 'account-dark', to: 'lock', label: 'Lock' }])
})

describe('a page document', () => {
  const files = {
    'screens/plain.tsx': "import '../shared.css'\nexport default () => <b />",
    'screens/own.tsx': "import './own.css'\nimport '../shared.css'\nexport default () => <b />",
    'screens/mounts.tsx': "import { createRoot } from 'react-dom/client'\ncreateRoot(document.body)",
    'screens/asks.tsx': "import { wide } from '../wide'\nexport default () => wide",
    'screens/names.tsx': 'export default () => <img src="./own.png" />',
    'screens/names-root.tsx': 'export default () => <img src="../own.png" />',
    'screens/scrolls.tsx': "export default () => { addEventListener('scroll', () => {}); return null }",
    'screens/list.tsx':
      "export default () => <ul ref={list => list?.addEventListener('scroll', () => {})} />",
    'screens/broken.tsx': 'export default () => <b>',
    'screens/missing.tsx': "import './none'\nexport default () => <b />",
    'wide.ts': "import './media.css'\nexport const wide = 1",
    'media.css': '@media (min-width: 600px) { b { color: red } }',
    'shared.css': 'b { color: green }',
    'screens/own.css': 'b { color: blue }',
    'screens/page.html': '<p>"&"</p>',
  }
  const place = {
    name: 'Name',
    x: 1.5,
    y: 2,
    width: 390,
    height: 844,
    document: () => '<p title="&">its own</p>',
  }
  const build = (sources: string[], stampSource = false) =>
    bundlePageEntry({
      workspaceRoot: workingTree(files),
      stampSource,
      layout: { width: 800, height: 900.5 },
      screens: sources.map(source => ({ ...place, id: source, sourcePath: `screens/${source}` })),
    })

  test('gives a frame to each screen that needs a document to itself', async () => {
    const { document, embedded } = await build([
      'plain.tsx',
      'page.html',
      'mounts.tsx',
      'asks.tsx',
      'gone.tsx',
      'names.tsx',
      'names-root.tsx',
      'own.tsx',
      'scrolls.tsx',
      'list.tsx',
    ])
    expect(embedded).toEqual(['page.html', 'mounts.tsx', 'asks.tsx', 'gone.tsx', 'names.tsx', 'scrolls.tsx'])
    const starts = [...scanTags(document)].filter(tag => tag.kind === 'start')
    expect(starts.filter(tag => tag.name === 'iframe')).toHaveLength(6)
    expect(starts.find(tag => tag.name === 'body')?.attributes).toBe(' style="width:800px;height:900.5px"')
    expect(starts.filter(tag => tag.name === 'script').map(tag => tag.attributes.trim())).toEqual([
      'data-quorvane-page-scope',
      'data-quorvane-bundle',
      'data-quorvane-page-bridge',
    ])
  })

  test('keeps the styles of its screens apart, and each stylesheet once', async () => {
    const { document } = await build(['plain.tsx', 'own.tsx'])
    const sheets = [...document.matchAll(/<style data-quorvane-bundle media="not all">(.*?)\s*<\/style>/gs)]
    expect(sheets.map(sheet => sheet[1]).sort()).toEqual(['b{color:#00f}', 'b{color:green}'])
    const numbers = [...document.matchAll(/data-quorvane-styles="([\d ]+)"/g)].map(found =>
      found[1]!.split(' '),
    )
    const texts = numbers.map(list => list.map(number => sheets[Number(number)]?.[1]))
    expect(texts).toEqual([['b{color:green}'], ['b{color:#00f}', 'b{color:green}']])
  })

  test('shows the other screens beside those that can not be built', async () => {
    const { document } = await build(['broken.tsx', 'plain.tsx', 'missing.tsx', 'page.html'])
    const tags = [...scanTags(document)]
    const failures = tags.flatMap(tag => tag.attribute('data-quorvane-error') ?? [])
    expect(failures).toEqual([
      expect.stringMatching(/^screens\/broken\.tsx:1 /),
      expect.stringMatching(/^screens\/missing\.tsx:1 /),
    ])
    expect(document).toContain('b{color:green}')
    expect(tags.filter(tag => tag.name === 'iframe')).toHaveLength(1)
    await expect(build(['broken.tsx', 'missing.tsx'])).rejects.toThrow('screens/broken.tsx:1 ')
  })

  test('fails whole for a path that leaves the project', () =>
    expect(build(['../../a.tsx'])).rejects.toThrow('Invalid workspace source path'))
})

test('writes the host of any screen well-formed', () => {
  const host = { id: '"<a>&', x: 0.5, y: 2, width: 390, height: 844 }
  expect(hostMarkup({ ...host, embedded: '<p class="b">&amp;</p>' })).toBe(
    '<div data-quorvane-screen="&quot;&lt;a>&amp;" data-inert style="left:0.5px;top:2px;width:390px;height:844px;' +
      '--tessaloom-preview-width:390px;--tessaloom-preview-height:844px">' +
      '<iframe sandbox="allow-scripts" referrerpolicy="no-referrer" srcdoc="&lt;p class=&quot;b&quot;>&amp;amp;&lt;/p>"></iframe></div>',
  )
})

describe('the documents of a checkpoint', () => {
  const CANVAS = `<html><head></head><body><script src="_imported/js/quorvane-canvas.js"></script></body></html>`
  const artboard = (id: string) =>
    screen(`screen-${id}`, {
      sourcePath: 'Board.html',
      artboard: { section: 'flow', id },
      page: { id: 'canvas-board', name: 'Board' },
    })
  const documentsOf = (
    files: Record<string, string>,
    screens: WorkspaceScreen[],
    keep?: (screen: WorkspaceScreen) => string | undefined,
  ) => checkpointDocumentsForScreens({ workspaceRoot: workingTree(files), projectId: 'set-a', screens, keep })
  const baseOf = (document = '') => /<base [^>]*href="([^"]*)"/.exec(document)?.[1]

  test('name the project as their place', async () => {
    const { projectionDocuments, pageDocuments } = await documentsOf(
      { 'screens/a.tsx': 'export default () => null' },
      [screen('a')],
    )
    expect(baseOf(projectionDocuments.a)).toBe('quorvane-studio://set-a/screens/')
    expect(baseOf(pageDocuments?.['board:canvas'])).toBe('quorvane-studio://set-a/')
  })

  test('one screen that can not be built has a document that says so', async () => {
    const files = { 'screens/a.tsx': 'export default () => null', 'screens/b.tsx': 'export default <' }
    const { projectionDocuments, pageDocuments, failures } = await documentsOf(files, [
      screen('a'),
      screen('b'),
    ])
    expect(projectionDocuments.a).toContain('<div id="root">')
    expect(projectionDocuments.b).toMatch(/can’t be built<\/h1>\s*<p[^>]*>screens\/b\.tsx:1 /)
    expect(baseOf(projectionDocuments.b)).toBe('quorvane-studio://set-a/screens/')
    expect([...failures!.keys()].map(({ id }) => id)).toEqual(['b'])
    expect(Object.keys(pageDocuments!)).toEqual(['board:canvas'])
  })

  test('take over what is still accepted, and do without pages when their list is broken', async () => {
    const accepted = '<base data-quorvane-workspace-base href="quorvane-studio://set-a/screens/">Accepted'
    const documents = await documentsOf({ 'pages.json': '{' }, [screen('gone')], () => accepted)
    expect(documents).toEqual({ projectionDocuments: { gone: accepted } })
  })

  test('an imported canvas draws its own page, which can be made again', async () => {
    const screens = [artboard('one'), artboard('two')]
    const root = workingTree({ 'Board.html': CANVAS })
    const input = { workspaceRoot: root, projectId: 'set-a', screens }
    const key = 'board:canvas-board'
    const { projectionDocuments, pageDocuments } = await checkpointDocumentsForScreens(input)
    expect(projectionDocuments['screen-two']).toContain('{"artboard":"flow/two"}')
    const page = pageDocuments?.[key]
    const mode = /__quorvaneCanvasMode=(.*?)<\/script>/.exec(page ?? '')?.[1]
    expect(JSON.parse(mode!).board).toMatchObject([
      { id: 'screen-one', section: 'flow', artboard: 'one', width: 390, height: 844, chrome: null },
      { id: 'screen-two', section: 'flow', artboard: 'two' },
    ])
    expect(page).toMatch(/<style data-quorvane-page-size>body\{width:\d+px;height:\d+px\}<\/style><\/head>/)
    expect(page?.match(/<script data-quorvane-page-bridge>/g)).toHaveLength(1)
    expect(await buildCanvasPageDocument({ ...input, key })).toBe(page)
    expect(await buildCanvasPageDocument({ ...input, key: `${key}:dark` })).toBeUndefined()
    writeFileSync(path.join(root, 'a.tsx'), 'export default () => null')
    const plain = { ...input, screens: [screen('a', { sourcePath: 'a.tsx' })], key: 'board:canvas' }
    expect(await buildCanvasPageDocument(plain)).toBeUndefined()
  })
})
