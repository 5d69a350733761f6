import { symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { describe, expect, test } from 'vitest'
import { scanTags } from '../html/tags.ts'
import { workingTree } from '../testing/working-tree.ts'
import type { WorkspaceBundleError } from './bundle-error.ts'
import { bundleWorkspaceEntry } from './bundle-workspace-entry.ts'

const SCREEN = 'screens/a.tsx'
const bundle = (files: Record<string, string | Buffer>, sourcePath = SCREEN, stampSource = false) =>
  bundleWorkspaceEntry({ workspaceRoot: workingTree(files), sourcePath, stampSource })
const failureOf = (building: Promise<unknown>): Promise<WorkspaceBundleError> =>
  building.then(
    () => expect.fail('the build went through'),
    error => error,
  )
const OUTSIDE = 'Workspace bundle failed: Import is outside the Studio module policy'

describe('what a screen may not import', () => {
  test.each([
    ['an absolute path', "import '/etc/passwd'", OUTSIDE],
    ['a data address', "import 'data:text/javascript,alert(1)'", OUTSIDE],
    ['a web address', "import 'https://example.com/a.js'", OUTSIDE],
    ['a file address', "import 'file:///etc/passwd'", OUTSIDE],
    ['a package of the founder', "import 'lodash'", OUTSIDE],
    ['a module of the platform', "import 'node:fs'", OUTSIDE],
    ['a runtime for other tags', '/** @jsxImportSource preact */\nexport const b = <b />', OUTSIDE],
    ['a file outside the project', "import '../../../../../../etc/hostname'", OUTSIDE],
    ['a required file outside', "require('../../../../../../etc/hostname')", OUTSIDE],
    [
      'a file that is not there',
      "import './b'",
      'Workspace bundle failed: Cannot resolve Studio module: ./b',
    ],
    ['a package path that leaves the package', "import 'react/../lodash'", /^Workspace bundle failed/],
    [
      'every icon',
      "import * as Icons from 'lucide-react'; console.log(Icons)",
      'Workspace bundle failed: Import icons from lucide-react by name, not as a namespace',
    ],
    [
      'an icon that is not there',
      "import { Nope } from 'lucide-react'; Nope()",
      /No matching export .* "Nope"/,
    ],
  ])('%s', async (_, source, message) => {
    const error = await failureOf(bundle({ [SCREEN]: `${source}\nexport default () => null` }))
    expect(error.name).toBe('WorkspaceBundleError')
    expect(error.message).toMatch(message)
  })

  test('a stylesheet on the network, or an image outside the project', async () => {
    for (const css of [
      '@import "https://example.com/a.css";',
      'p { background: url(../../../../../etc/a.png) }',
    ])
      expect((await failureOf(bundle({ [SCREEN]: "import './a.css'", 'screens/a.css': css }))).message).toBe(
        OUTSIDE,
      )
  })

  test('anything behind a link', async () => {
    const root = workingTree({ [SCREEN]: "import './secret'\nexport default () => null", 'b/c.tsx': '' })
    symlinkSync('/etc/hostname', path.join(root, 'screens/secret.js'))
    symlinkSync(path.join(root, 'b'), path.join(root, 'linked'))
    writeFileSync(path.join(root, 'screens/d.tsx'), "import '../linked/c'\nexport default () => null")
    for (const sourcePath of [SCREEN, 'screens/d.tsx', 'linked/c.tsx'])
      await expect(bundleWorkspaceEntry({ workspaceRoot: root, sourcePath })).rejects.toThrow(
        'Workspace symlinks are not allowed',
      )
  })
})

test.each([
  ['screens/a.md', 'Unsupported preview file type: screens/a.md'],
  ['../a.tsx', 'Invalid workspace source path'],
  ['/etc/a.tsx', 'Invalid workspace source path'],
  ['screens\\a.tsx', 'Invalid workspace source path'],
  ['screens//a.tsx', 'Invalid workspace source path'],
  ['screens/b.tsx', 'Workspace source file not found'],
])('refuses the source %s', async (sourcePath, message) => {
  await expect(bundle({ [SCREEN]: '' }, sourcePath)).rejects.toThrow(message)
})

describe('the size of a screen', () => {
  const MIB = 1024 * 1024
  const sized = (name: string, bytes: number) => {
    const root = workingTree({
      [SCREEN]: `import a from './${name}'\nexport default () => a`,
      [`screens/${name}`]: '',
    })
    truncateSync(path.join(root, 'screens', name), bytes)
    return bundleWorkspaceEntry({ workspaceRoot: root, sourcePath: SCREEN })
  }
  test('an image may be as large as 32 MiB', async () => {
    expect((await sized('a.png', 32 * MIB)).inputPaths).toContain('screens/a.png')
    await expect(sized('a.png', 32 * MIB + 1)).rejects.toThrow('Studio module exceeds 32 MiB')
  })
  test('a module may be as large as 10 MiB', () =>
    expect(sized('a.js', 10 * MIB + 1)).rejects.toThrow('Studio module exceeds 10 MiB'))
  test('all its files together stay within 50 MiB', async () => {
    const root = workingTree({
      [SCREEN]: "import a from './a.png'\nimport b from './b.png'\nexport default () => a + b",
      'screens/a.png': '',
      'screens/b.png': '',
    })
    for (const name of ['a.png', 'b.png']) truncateSync(path.join(root, 'screens', name), 30 * MIB)
    await expect(bundleWorkspaceEntry({ workspaceRoot: root, sourcePath: SCREEN })).rejects.toThrow(
      'Studio module graph exceeds 50 MiB',
    )
  })
  test('it has at most 500 files', async () => {
    const names = Array.from({ length: 501 }, (_, n) => `m${n}`)
    const files = Object.fromEntries(names.map(name => [`screens/${name}.js`, 'globalThis.n++']))
    const source = `${names.map(name => `import './${name}'`).join('\n')}\nexport default () => null`
    await expect(bundle({ ...files, [SCREEN]: source })).rejects.toThrow(
      'Studio module graph exceeds 500 files',
    )
  })
  test('icons that other screens name do not count', async () => {
    const icon = (name: string) => `import { ${name} } from 'lucide-react'\nexport default () => <${name} />`
    const { inputPaths } = await bundle({ [SCREEN]: icon('Anchor'), 'screens/b.tsx': icon('Rocket') })
    expect(inputPaths).toContain('lucide-react/dist/esm/icons/anchor.mjs')
    expect(inputPaths).not.toContain('lucide-react/dist/esm/icons/rocket.mjs')
  })
})

test('names the files it was built from and leaves images to their address', async () => {
  const { document, inputPaths, warnings } = await bundle(
    {
      'screens/deep/a.tsx':
        "import photo from '../../my assets/a b.png'\nimport './a.css'\nexport default () => photo",
      'screens/deep/a.css': `@font-face { font-family: F; src: url(../../f.woff2) }
      p { background: url("../../my assets/a b.png"); fill: url(#shade); mask: url(dot.svg) }`,
      'screens/deep/dot.svg': '<svg/>',
      'my assets/a b.png': 'image',
      'f.woff2': 'font',
    },
    'screens/deep/a.tsx',
  )
  expect(inputPaths.filter(input => !input.startsWith('react') && !input.startsWith('scheduler'))).toEqual([
    'f.woff2',
    'my assets/a b.png',
    'screens/deep/a.css',
    'screens/deep/a.tsx',
    'screens/deep/dot.svg',
  ])
  const addresses = document
    .match(/"\.\.\/\.\.\/my%20assets[^"]*"|url\([^)]*\)/g)
    ?.map(found => found.replaceAll('"', ''))
  expect(addresses).toEqual([
    'url(data:font/woff2,font)',
    'url(../../my%20assets/a%20b.png)',
    'url(#shade)',
    'url(dot.svg)',
    '../../my%20assets/a%20b.png',
  ])
  expect(warnings).toEqual([])
})

test('orders its findings and names no path of this machine', async () => {
  const error = await failureOf(
    bundle({
      [SCREEN]:
        "const b = React.version\nimport './gone'\nimport 'lodash'\nimport '../z'\nexport default () => b",
      'z.ts': "\n  import './lost'",
      'screens/b.tsx': '',
    }),
  )
  expect(error.diagnostics).toEqual([
    { file: 'screens/a.tsx', line: 2, column: 8, message: 'Cannot resolve Studio module: ./gone' },
    { file: 'screens/a.tsx', line: 3, column: 8, message: 'Import is outside the Studio module policy' },
    { file: 'z.ts', line: 2, column: 10, message: 'Cannot resolve Studio module: ./lost' },
  ])
  const { message } = await failureOf(bundle({ [SCREEN]: 'export const b = 1' }))
  expect(message).toContain('"<workspace>/screens/a.tsx"')
})

test('an edited file shows in the next build, and builds at the same time keep apart', async () => {
  const trees = Array.from({ length: 12 }, (_, n) =>
    workingTree({
      [SCREEN]: "import { text } from './text'\nexport default () => text",
      'screens/text.ts': `export const text = 'tree ${n}'`,
    }),
  )
  const build = () =>
    Promise.all(trees.map(workspaceRoot => bundleWorkspaceEntry({ workspaceRoot, sourcePath: SCREEN })))
  const texts = async () => (await build()).map(({ document }) => /tree \d+( edited)?/.exec(document)?.[0])
  expect(await texts()).toEqual(trees.map((_, n) => `tree ${n}`))
  trees.forEach((tree, n) => {
    writeFileSync(path.join(tree, 'screens/text.ts'), `export const text = 'tree ${n} edited'`)
  })
  expect(await texts()).toEqual(trees.map((_, n) => `tree ${n} edited`))
})

// The bundler fills a stack of a gigabyte before it gives up.
test('a source that ends the bundler fails alone', { timeout: 120_000 }, async () => {
  const sources = {
    deep: '('.repeat(1_500_000),
    sound: 'export default () => null',
  }
  const build = (source: string) => bundle({ [SCREEN]: source }).then(() => 'built', String)
  const together = [sources.sound, sources.deep, sources.sound, sources.sound].map(build)
  expect(await Promise.all(together)).toEqual([
    'built',
    expect.stringContaining('may be nested too deeply'),
    'built',
    'built',
  ])
  expect(await build(sources.sound)).toBe('built')
})

test('marks elements with their source when asked', async () => {
  const files = {
    [SCREEN]:
      "import { Card } from '../Card'\n// &\nexport default () => <Card.Frame><><svg:a /><p>\n<b/></p></></Card.Frame>",
    'Card.jsx': 'export const Card = { Frame: ({ children }) => <section title="x">{children}</section> }',
  }
  const stamps = ({ document }: { document: string }) => document.match(/(?:screens|Card)[^"]*:\d+/g)
  expect(stamps(await bundle(files, SCREEN, true))?.sort()).toEqual([
    'Card.jsx:1',
    'screens/a.tsx:3',
    'screens/a.tsx:4',
  ])
  expect(stamps(await bundle(files))).toBeNull()
})

describe('a screen written as a page', () => {
  const page = async (html: string) => {
    const root = workingTree({ 'screens/a.html': html })
    const { document, inputPaths } = await bundleWorkspaceEntry({
      workspaceRoot: root,
      sourcePath: 'screens/a.html',
    })
    expect(inputPaths).toEqual(['screens/a.html'])
    return { document, base: `${pathToFileURL(root)}/screens/` }
  }
  const tagsNamed = (document: string, name: string) =>
    [...scanTags(document)]
      .filter(tag => tag.kind === 'start' && tag.name === name)
      .map(tag => tag.attributes.trim())

  test('loses its own policy and base and gets the studio head, in the real head', async () => {
    const { document, base } =
      await page(`<!doctype html><!-- <head> --><html><head id="own"><base href="https://a.b/">
      <META content="default-src *" http-equiv=Content-Security-Policy><meta name="a"></head><body><script>"<base>" + React.version</script>`)
    expect(tagsNamed(document, 'base')).toEqual([`data-quorvane-workspace-base href="${base}"`])
    expect(tagsNamed(document, 'meta')).toHaveLength(4)
    expect(document).toMatch(/^<!doctype html><!-- <head> --><html><head id="own">\n<meta charset="utf-8">/)
    expect(document).toContain('<script>"<base>" + React.version</script>')
    expect(tagsNamed(document, 'head')).toEqual(['id="own"'])
  })

  test('a fragment becomes a whole document, with one support layer', async () => {
    const { document } = await page('<p>Only this</p>')
    expect(document).toMatch(/^<!doctype html>[\s\S]*<body>\n<p>Only this<\/p>\n<\/body>/)
    expect(tagsNamed(document, 'script')).toEqual(['data-quorvane-html-screen'])
    expect(tagsNamed((await page(document)).document, 'script')).toEqual(['data-quorvane-html-screen'])
  })

  test('is refused when it needs a compiler in the page', () =>
    expect(page('<SCRIPT type=text/babel>a</SCRIPT>')).rejects.toThrow(
      'screens/a.html uses <script type="text/babel">, which the preview does not run. Write the screen as a .tsx file.',
    ))
})
