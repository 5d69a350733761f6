import { expect, test } from 'vitest'
import { installCanvasHarness, prepareCanvasPage } from './canvas-page.ts'
import { externalizePageScripts } from './page-scripts.ts'
import { installReactShim } from './react-shim.ts'
import { createScriptStore } from './script-store.ts'

const HARNESS = 'function DesignCanvas(){}\nDCArtboard\nObject.assign(window, {})'
const FILES: Record<string, string> = {
  'app.jsx': 'const App = () => <p>app</p>',
  'ui/Button.jsx': 'const Button = () => <b/>',
  'old/Button.jsx': 'const Button = () => <i/>',
  'canvas.jsx': HARNESS,
  'plain.js': 'var a = 1',
  'uses.js': 'React.version',
}
const rewrite = (html: string, store = createScriptStore()) =>
  externalizePageScripts(html, path => FILES[path], store, 'home')

const babel = (src: string) => `<script type="text/babel" src="${src}"></script>`
const compiled = (path: string, from: string) =>
  `<script src="_imported/js/${path}" data-quorvane-imported="${from}"></script>`

test.each<[string, string, string, { handled?: string[]; needsReact?: boolean; warnings?: string[] }]>([
  [
    'copies of the runtime and of the compiler',
    '<script src="https://cdn.example/react@18/umd/react.development.js"></script><SCRIPT src="//cdn.example/babel.min.js?v=7"></SCRIPT><p>',
    '<p>',
    {},
  ],
  [
    'any other remote script',
    `<script src="https://count.example/${'a'.repeat(100)}"></script>`,
    '',
    {
      warnings: [
        `Removed remote script (the studio blocks the network): https://count.example/${'a'.repeat(78)}`,
      ],
    },
  ],
  ['a plain script', '<script>var a = "<b>"</script>', '<script>var a = "<b>"</script>', {}],
  [
    'a plain script that uses the runtime',
    '<script>ReactDOM</script>',
    '<script>ReactDOM</script>',
    { needsReact: true },
  ],
  ['a plain file', '<script src="plain.js"></script>', '<script src="plain.js"></script>', {}],
  [
    'a plain file that uses the runtime',
    '<script src="./uses.js"></script>',
    '<script src="./uses.js"></script>',
    { needsReact: true },
  ],
  [
    'a file of components',
    babel('./app.jsx?v=2'),
    compiled('app.js', 'app.jsx'),
    { handled: ['app.jsx'], needsReact: true },
  ],
  [
    'two files of one name',
    babel('ui/Button.jsx') + babel('old\\Button.jsx'),
    compiled('Button.js', 'ui/Button.jsx') + compiled('Button-2.js', 'old/Button.jsx'),
    { handled: ['ui/Button.jsx', 'old/Button.jsx'], needsReact: true },
  ],
  [
    'scripts in the page',
    '<script type="TEXT/BABEL">const a = <p/></script><script type="text/babel">const b = 1</script>',
    compiled('home-inline-0.js', 'inline') + compiled('home-inline-1.js', 'inline'),
    { needsReact: true },
  ],
  [
    'a missing file',
    babel('gone.jsx'),
    babel('gone.jsx'),
    { warnings: ['Script not found in export: gone.jsx'] },
  ],
  [
    'a built application',
    '<script type="module" crossorigin src="/plain.js"></script>',
    '<script type="module" crossorigin src="/plain.js"></script>',
    {},
  ],
  ['a script in a comment', `<!-- ${babel('app.jsx')} -->`, `<!-- ${babel('app.jsx')} -->`, {}],
  ['a script that never ends', '<script type="text/babel">const a', '<script type="text/babel">const a', {}],
])('rewrites %s', async (_, html, expected, more) => {
  expect(await rewrite(html)).toEqual({
    html: expected,
    handled: [],
    needsReact: false,
    canvas: false,
    warnings: [],
    ...more,
  })
})

test('pages share a compiled script, which runs as the plain script that it was', async () => {
  const store = createScriptStore()
  const both = [await rewrite(babel('app.jsx'), store), await rewrite(babel('app.jsx'), store)]
  expect(both.map(page => page.handled)).toEqual([['app.jsx'], ['app.jsx']])
  expect([...store.files]).toEqual([
    [
      '_imported/js/app.js',
      'var App = function () { return React.createElement("p", null, "app"); };\n\n//# sourceURL=quorvane-studio:///_imported/js/app.js\n',
    ],
  ])
})

test('a loop over a Set finds its members', async () => {
  const store = createScriptStore()
  await rewrite('<script type="text/babel">var found = [...new Set([1, 2])]</script>', store)
  const [script] = store.files.values()
  expect(new Function(`${script}; return found`)()).toEqual([1, 2])
})

test('a script that does not compile names itself and its first fault', async () => {
  await expect(rewrite('<script type="text/babel">const a = <p></script>')).rejects.toThrow(
    "JSX transpile failed (home-inline): JSX element 'p' has no corresponding closing tag.",
  )
})

test('the source of an application is no page yet', async () => {
  await expect(rewrite('<script type="module" src="/app.jsx"></script>')).rejects.toThrow(
    'app.jsx has to be built first. Import the folder that its build makes, often “dist”.',
  )
})

test('a page of the design canvas gets the studio harness before the script that draws', async () => {
  const page = await rewrite(
    `<head></head>${babel('canvas.jsx')}${babel('ui/Button.jsx')}${babel('app.jsx')}`,
  )
  expect(page).toMatchObject({ canvas: true, handled: ['canvas.jsx', 'ui/Button.jsx', 'app.jsx'] })
  const ready = installCanvasHarness(installReactShim(page.html))
  expect(ready).toBe(`<head>
<!-- TESSALOOM_JSX_RUNTIME -->
<script src="_imported/react-shim.js" data-quorvane-imported-react></script></head>${compiled('Button.js', 'ui/Button.jsx')}<script src="_imported/js/quorvane-canvas.js" data-quorvane-imported="quorvane-canvas"></script>
${compiled('app.js', 'app.jsx')}`)
  expect(installCanvasHarness(installReactShim(ready))).toBe(ready)
})

test('an older import swaps the harness of the export', () => {
  const html = `<body>${compiled('canvas.js', 'canvas.jsx')}</body>`
  expect(prepareCanvasPage(html, path => path === '_imported/js/canvas.js')).toBe(
    '<body><script src="_imported/js/quorvane-canvas.js" data-quorvane-imported="quorvane-canvas"></script>\n</body>',
  )
})

test.each([
  ['<p><script>1</script>', /^<p><!-- TESSA[\s\S]+<\/script>\n<script>1/],
  ['<body class="a"><p>', /^<body class="a">\n<!-- TESSA[\s\S]+<\/script><p>$/],
  ['<p>', /^<!-- TESSA[\s\S]+<\/script>\n<p>$/],
])('the runtime stands before whatever uses it: %s', (html, expected) => {
  expect(installReactShim(html)).toMatch(expected)
})
