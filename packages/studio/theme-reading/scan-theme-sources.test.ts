/*
 * Checks the theme scan, the import readers and the font resolution, mostly against real files in
 * a temporary folder. `root` is shared: it is made anew before each test and deleted after it, and
 * both `write` and `scan` work below it. A test first lays out its files, then scans and compares
 * short strings of kind and path. The import readers are also tested on plain text, without files.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type FontDeclaration, resolveFontAssets } from './font-assets.ts'
import { scanThemeSources } from './scan-theme-sources.ts'
import { cssSpecifiers, scriptSpecifiers } from './specifiers.ts'

let root: string
beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'quorvane-theme-'))
})
afterEach(() => rmSync(root, { recursive: true, force: true }))

/**
 * Names are relative to `root`, and parent folders are made on the way. Empty contents do where
 * only the name or type of a file matters.
 */
function write(files: Record<string, string>) {
  for (const [rel, content] of Object.entries(files)) {
    mkdirSync(dirname(join(root, rel)), { recursive: true })
    writeFileSync(join(root, rel), content)
  }
}
/**
 * A trailing slash marks a folder: `src/theme/` is sent as the directory `src/theme`, and a name
 * without it as a file.
 */
const scan = (...chosen: string[]) =>
  scanThemeSources({
    repositoryRoot: root,
    selections: chosen.map(path => ({
      kind: path.endsWith('/') ? 'directory' : 'file',
      relativePath: path.replace(/\/$/, ''),
    })),
  }).map(file => `${file.kind} ${file.rel}`)

test('reads what was chosen and what that imports, and passes tests, typings and prose over', () => {
  // `vars` and `./vars` both lead to `_vars.scss`, which is listed once. The imports inside
  // comments name files that don't exist, so following one would fail the test. `./colours.js`
  // stands for `colours.ts`, and `src/brand` lies outside the chosen folder, so only the import
  // can bring it in.
  write({
    'src/theme/main.scss':
      '@import "vars"; @import "./vars"; /* @import "./old"; */ // @import "./older";\na{b:url(//x)}',
    'src/theme/_vars.scss': '',
    'src/theme/theme.test.ts': '',
    'src/theme/theme.stories.tsx': '',
    'src/theme/types.d.ts': '',
    'src/theme/README.md': '',
    'src/theme/node_modules/x.css': '',
    'src/theme/index.ts': `import './colours.js'; export * from '../brand'; const a = require('./a.tokens.json'); import 'react'`,
    'src/theme/colours.ts': '',
    'src/theme/a.tokens.json': '{}',
    'src/brand/index.ts': '',
  })
  // The order is by path alone, so the kind at the start of each string is cut off before
  // comparing.
  expect(scan('src/theme/')).toEqual(
    [
      'js src/brand/index.ts',
      'dtcg src/theme/a.tokens.json',
      'css src/theme/_vars.scss',
      'js src/theme/colours.ts',
      'js src/theme/index.ts',
      'css src/theme/main.scss',
    ].sort((a, b) => a.split(' ')[1]!.localeCompare(b.split(' ')[1]!)),
  )
  // A test file is passed over in a folder but read when it is chosen by name.
  expect(scan('src/theme/theme.test.ts')).toEqual(['js src/theme/theme.test.ts'])
})

test('secrets stay closed, and so do ignored scripts that nobody chose', () => {
  // The ignore rules cover a script, a folder and all stylesheets. `theme.ts` imports both a
  // secret and an ignored script, to show that neither import is followed and neither stops the
  // scan.
  write({
    '.gitignore': 'local.js\ngenerated/\n*.css',
    'src/theme.ts': `import '../config/secrets.js'; import './local.js'`,
    'src/local.js': '',
    'src/built.css': '',
    'src/credentials.js': '',
    'src/tokens.json': '{ "refresh_token": "1//0g" }',
    'config/secrets.js': '',
    'generated/colours.ts': '',
  })
  // `built.css` is ignored yet listed, since the rule concerns scripts, and `generated/colours.ts`
  // is there because its folder was chosen. `tokens.json` is missing for the `refresh_token` it
  // holds.
  expect(scan('src/', 'generated/')).toEqual([
    'js generated/colours.ts',
    'css src/built.css',
    'js src/theme.ts',
  ])
  expect(scan('src/local.js')).toEqual(['js src/local.js'])
  // The same file that is left out quietly as an import is refused with an error when it is chosen
  // outright.
  expect(() => scan('config/secrets.js')).toThrow('config/secrets.js may hold secrets and stays closed')
})

test('an import that names its file in full means that file, whatever else bears its name', () => {
  // Each import has a rival: `index.ts` beside `index.css`, `App.css` beside `App.tsx`, and both
  // `_vars.scss` and `vars.ts` beside `vars.scss`. The picture that `App.tsx` imports doesn't
  // exist, and that must not matter.
  write({
    'src/main.tsx': `import './index.css'; import App from './App.tsx'`,
    'src/App.tsx': `import './App.css'; import logo from './assets/react.svg'`,
    'src/App.css': '@import "./vars.scss";',
    'src/vars.scss': '',
    'src/_vars.scss': '',
    'src/vars.ts': '',
    'src/index.css': '',
    'src/index.ts': '',
  })
  expect(scan('src/main.tsx')).toEqual([
    'css src/App.css',
    'js src/App.tsx',
    'css src/index.css',
    'js src/main.tsx',
    'css src/vars.scss',
  ])
})

test('a component that brings its stylesheet of the same name is no riddle', () => {
  // `./App` fits both `App.js` and `App.css`. Since `App.js` imports the stylesheet, it is taken,
  // and the stylesheet follows through its import. `App.test.js` is no candidate, because its name
  // before the extension is `App.test`.
  write({
    'src/index.js': `import App from './App'`,
    'src/App.js': `import './App.css'`,
    'src/App.css': '',
    'src/App.test.js': '',
  })
  expect(scan('src/index.js')).toEqual(['css src/App.css', 'js src/App.js', 'js src/index.js'])
})

// Each row holds a title, the files, what is chosen and a part of the expected message. The sizes
// sit just past their limits: 524,289 bytes is 512 KiB plus one, and 501 files is one too many. In
// the deep folder, `j` lies nine levels below the chosen `a`.
test.each<[string, Record<string, string>, string[], string]>([
  ['nothing chosen', {}, [], 'Choose theme sources first'],
  ['a way out', {}, ['../x.css'], '../x.css escapes the repository'],
  ['a missing file', {}, ['x.css'], 'x.css is missing'],
  ['prose', { 'a.md': '' }, ['a.md'], 'a.md has an unsupported theme source type'],
  ['a large file', { 'a.css': ' '.repeat(524_289) }, ['a.css'], 'a.css exceeds 512 KiB'],
  [
    'two possible imports',
    { 'a.ts': 'import "./b"', 'b.ts': '', 'b.css': '' },
    ['a.ts'],
    'Ambiguous relative import ./b from a.ts',
  ],
  ['no possible import', { 'a.ts': 'import "./b"' }, ['a.ts'], 'a.ts could not resolve relative import ./b'],
  ['an import that leaves', { 'a.ts': 'import "../b"' }, ['a.ts'], 'a.ts import ../b escapes the repository'],
  [
    'plain data',
    { 'a.ts': 'import "./c.json"', 'c.json': '' },
    ['a.ts'],
    'c.json has an unsupported theme source type',
  ],
  [
    'a deep folder',
    { 'a/b/c/d/e/f/g/h/i/j/x.css': '' },
    ['a/'],
    'a/b/c/d/e/f/g/h/i/j exceeds the depth limit',
  ],
  [
    'too many files',
    Object.fromEntries(Array.from({ length: 501 }, (_, i) => [`t/${i}.css`, ''])),
    ['t/'],
    'Theme source graph exceeds 500 files',
  ],
])('refuses %s', (_what, files, chosen, message) => {
  write(files)
  expect(() => scan(...chosen)).toThrow(message)
})

test('follows no link', () => {
  write({ 'theme/a.css': '' })
  // A real `node_modules` folder is passed over, as the first test shows, but a link of that name
  // is still refused: the name doesn't excuse it.
  symlinkSync('/etc', join(root, 'theme/node_modules'))
  expect(() => scan('theme/')).toThrow('theme/node_modules is a symlink')
})

test('finds imports where a browser or a compiler would', () => {
  const css = `@import url("./a.css"); @IMPORT './b.css'; "/*" @import "c";`
  expect(cssSpecifiers(css)).toEqual(['./a.css', './b.css', 'c'])
  // Five thousand additions nest the syntax tree as deep, which would exhaust the stack of a walk
  // that calls itself for each level. The lazy `import()` isn't among the results, while the
  // export of a type is.
  const deep = `1${'+1'.repeat(5000)}; export type { T } from './t'; require('./r'); import('./lazy')`
  expect(scriptSpecifiers(deep, 'a.ts')).toEqual(['./t', './r'])
})

test('gives each font its face, or the reason why it has none', () => {
  write({
    'src/theme.css': '',
    'src/fonts/Brand.woff2': 'brand',
    'lib/fonts/Body.ttf': 'body',
    'one/Twin.otf': 'one',
    'two/Twin.otf': 'two',
    'src/logo.png': 'png',
    'node_modules/x/Hidden.woff': 'x',
  })
  // The link stays inside the repository and leads to a good font, so only its being a link can be
  // the reason for the refusal.
  symlinkSync(join(root, 'src/fonts/Brand.woff2'), join(root, 'src/linked.woff2'))
  // Family, weight and style are the same throughout, so two faces can differ only in their file.
  const declare = (specifier: string): FontDeclaration => ({
    family: 'Brand',
    weight: '400',
    style: 'normal',
    file: 'src/theme.css',
    specifier,
    line: 0,
  })
  // Ten declarations give two faces, one silent repeat and seven warnings. The first two
  // specifiers name the same file, once from the stylesheet's folder and once from the root.
  const { fontFaces, files, warnings } = resolveFontAssets({
    repositoryRoot: root,
    declarations: [
      './fonts/Brand.woff2',
      'src/fonts/Brand.woff2',
      '@fonts/Body.ttf',
      '@Twin.otf',
      '@Hidden.woff',
      './logo.png',
      './linked.woff2',
      '../../outside.woff',
      'file:///etc/font.woff',
      'fonts/Brand.woff2',
    ].map(declare),
  })
  expect(files.map(file => file.path)).toEqual(['src/fonts/Brand.woff2', 'lib/fonts/Body.ttf'])
  expect(fontFaces).toHaveLength(2)
  expect(warnings).toEqual([
    'src/theme.css:0 @Twin.otf is ambiguous: one/Twin.otf, two/Twin.otf',
    'src/theme.css:0 @Hidden.woff is unresolved',
    'src/theme.css:0 ./logo.png is not a supported font',
    'src/theme.css:0 ./linked.woff2 resolves to a symlink',
    'src/theme.css:0 ../../outside.woff points outside the repository',
    'src/theme.css:0 file:///etc/font.woff points outside the repository',
    'src/theme.css:0 fonts/Brand.woff2 is unresolved',
  ])
})
