/*
 * Exercises the theme authority against real temporary folders, then the helpers that turn a theme
 * into CSS and put it into HTML. Each test gets a fresh store and an empty project directory.
 * Authorities built in one test share that store, so a theme written through one is visible to the
 * next, while a staged proposal lives in the authority that staged it. Clock and random id are
 * fixed, so results can be compared exactly. The runtime tests at the end pass plain values and
 * strings and need no authority.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { sha256 } from '../workspace/files/hashed.ts'
import { createThemeAuthority, type ThemeProposal } from './authority.ts'
import type { ThemeFontFace } from './font-face.ts'
import { storedThemeReliedOn } from './reliance.ts'
import { themeRevision } from './revision.ts'
import { applyColorMode, compileThemeRuntime, injectWorkspaceTheme } from './runtime.ts'
import { StudioStore } from './studio-store.ts'
import { THEME_TEMPLATE_CSS } from './template.ts'
import { exampleTheme } from './testing/example-theme.ts'

let root: string
let store: StudioStore
let project: string
beforeEach(() => {
  root = fs.mkdtempSync(path.join(os.tmpdir(), 'authority-'))
  store = new StudioStore(path.join(root, 'studio'))
  project = path.join(root, 'project')
  fs.mkdirSync(project)
})
afterEach(() => fs.rmSync(root, { recursive: true }))

/**
 * One set whose workspace is the test's project folder; the reliance check reads its sources from
 * there.
 */
const projects = { listSets: () => [{ id: 'set-1' }], workspacePath: () => project }
/**
 * Each call builds a new authority over the same store, so nothing staged through an earlier one
 * is remembered.
 */
const authority = () =>
  createThemeAuthority({
    store,
    now: () => '2026-12-25T00:00:00.000Z',
    randomId: () => 'id',
    relyOnStoredTheme: () => storedThemeReliedOn(projects, 'acme'),
  })

/**
 * These bytes needn't be a real font: adoption looks at the file's kind, size, extension and hash,
 * not at its format.
 */
const font = Buffer.from('font bytes')
const face: ThemeFontFace = {
  family: 'Brand',
  weight: '400',
  style: 'normal',
  assetSha256: sha256(font),
  extension: '.woff2',
}

/**
 * Writes the font source to disk as a side effect and returns a proposal that can be applied to an
 * empty store; `change` replaces whole top-level fields. The extra space after each colon and the
 * given revision don't survive, because staging formats the CSS and applying computes the
 * revision.
 */
function proposal(change: Partial<ThemeProposal> = {}): ThemeProposal {
  const { css, metadata } = exampleTheme([face])
  fs.writeFileSync(path.join(root, 'brand.woff2'), font)
  return {
    id: 'p1',
    css: css.replaceAll(': ', ':  '),
    baseRevision: null,
    metadata: { ...metadata, revision: '0'.repeat(64), source: { kind: 'manual' } },
    changes: [],
    unsourced: ['--radius-lg'],
    warnings: [],
    fontAssets: [
      { sourcePath: path.join(root, 'brand.woff2'), sha256: face.assetSha256, extension: '.woff2' },
    ],
    ...change,
  }
}

test('a proposal becomes the theme once, with its font and its own revision', () => {
  const themes = authority()
  expect([themes.active(), themes.proposal()]).toEqual([null, null])
  expect(themes.stageProposal(proposal())).toEqual(themes.proposal())
  // CSS, base revision and font assets stay out of the summary, so source paths on disk don't
  // reach its readers.
  expect(Object.keys(themes.proposal()!)).toEqual(['id', 'metadata', 'changes', 'unsourced', 'warnings'])
  // Font faces live in the metadata, so the example's CSS is the same with or without them.
  const { css } = exampleTheme()
  const applied = themes.applyProposal('p1')
  expect(applied.css).toBe(css)
  expect(applied.metadata).toMatchObject({
    revision: themeRevision(css, [face]),
    updatedAt: '2026-12-25T00:00:00.000Z',
  })
  expect([themes.active(), themes.proposal()]).toEqual([applied, null])
  const managed = store.themeAssetPath(face.assetSha256, '.woff2')
  // Exactly one file means that the temporary copy was renamed and not left behind.
  expect(fs.readdirSync(path.dirname(managed))).toEqual([`${face.assetSha256}.woff2`])

  // The next proposal may rely on the font that is already here.
  const next = proposal({ id: 'p2', fontAssets: [] })
  // Its base revision is still null although a theme is active now, so applying it is refused and
  // it stays pending.
  themes.stageProposal(next)
  expect(() => themes.applyProposal('p2')).toThrow(
    'The theme changed after this proposal was made; extract again',
  )
  expect(themes.proposal()?.id).toBe('p2')
  // With no font assets offered, the managed copy from p1 has to serve. The revision follows from
  // CSS and font faces alone, so the same content gives the same revision again.
  themes.stageProposal({ ...next, baseRevision: applied.metadata.revision })
  expect(themes.applyProposal('p2').metadata.revision).toBe(applied.metadata.revision)
  expect(() => themes.applyProposal('p2')).toThrow('Theme proposal is no longer current')
})

// Every row spoils one field, in the order in which staging checks them.
test.each([
  ['a blank id', { id: ' ' }, 'Theme proposal id is required'],
  ['bad metadata', { metadata: { schemaVersion: 2 } as never }, 'Theme proposal metadata is invalid'],
  [
    'open values',
    { css: THEME_TEMPLATE_CSS },
    /^The theme has no value for --border-width-hairline, --border/,
  ],
  ['no theme', { css: '' }, 'The theme is missing :root'],
])('staging refuses %s and keeps the earlier proposal', (_, change, message) => {
  const themes = authority()
  themes.stageProposal(proposal())
  expect(() => themes.stageProposal(proposal(change))).toThrow(message)
  // The id p0 matches nothing and removes nothing. That p1 can then be discarded shows that the
  // refused staging left the first proposal in place.
  expect([themes.discardProposal('p0'), themes.discardProposal('p1'), themes.proposal()]).toEqual([
    false,
    true,
    null,
  ])
})

/**
 * Calling `proposal()` also rewrites brand.woff2, so the unchanged parts of the asset point at a
 * valid source.
 */
const asset = (change: object) => ({ ...proposal().fontAssets[0]!, ...change })
// The assets are functions because `root` is not set until `beforeEach` runs, after this table has
// been built.
test.each([
  ['no font anywhere', () => [], `Proposed font asset ${face.assetSha256}.woff2 is missing`],
  ['a missing source', () => [asset({ sourcePath: '/nowhere' })], 'Proposed font source is unavailable'],
  ['a folder', () => [asset({ sourcePath: root })], 'Proposed font source is not a regular file'],
  [
    'a link',
    () => {
      // The link leads to the right bytes and is still refused, since the file is examined without
      // following links.
      fs.symlinkSync(path.join(root, 'brand.woff2'), path.join(root, 'link'))
      return [asset({ sourcePath: path.join(root, 'link') })]
    },
    'Proposed font source is not a regular file',
  ],
  [
    'another content',
    () => {
      fs.writeFileSync(path.join(root, 'other'), 'x')
      return [asset({ sourcePath: path.join(root, 'other') })]
    },
    'Proposed font hash mismatch',
  ],
  [
    'a large file',
    () => {
      fs.writeFileSync(path.join(root, 'large'), '')
      // Stretches the empty file to 10 * 1024 * 1024 + 1 bytes, one more than the limit. The size
      // is checked before the content is read, so the wrong hash never comes up.
      fs.truncateSync(path.join(root, 'large'), 10485761)
      return [asset({ sourcePath: path.join(root, 'large') })]
    },
    'Proposed font source exceeds 10 MiB',
  ],
  [
    'a damaged managed copy',
    () => {
      // The offered source is fine here, but the managed path already holds other bytes, which are
      // reported and not overwritten.
      fs.writeFileSync(store.themeAssetPath(face.assetSha256, '.woff2'), 'x')
      return [asset({})]
    },
    'Managed font asset hash mismatch',
  ],
])('applying with %s changes no theme', (_, fontAssets, message) => {
  const themes = authority()
  themes.stageProposal(proposal({ fontAssets: fontAssets() }))
  expect(() => themes.applyProposal('p1')).toThrow(message)
  // Fonts are adopted before the theme is written and before the proposal is cleared, so after a
  // failure the same id can be applied again.
  expect([themes.active(), themes.proposal()?.id]).toEqual([null, 'p1'])
})

// A variable counts as relied on when the project uses it with neither a fallback nor a definition
// of its own. A class counts when it appears as a whole word and the project has no rule for it.
test.each([
  ['<p style={{color: "var(--color-bg)"}}>', true],
  ['color: var(--color-bg); --color-bg: red', false],
  ['color: var(--color-bg, red)', false],
  ['<p className="big text-body">', true],
  ['<p className="text-body"> .text-body { }', false],
  ['text-bodyguard', false],
])('a preset theme and a project with %s: relied on %s', (source, relied) => {
  const { css, metadata } = exampleTheme()
  const preset = { ...metadata, source: { kind: 'preset', presetId: 'warm' } }
  store.writeThemeState(css, preset)
  fs.mkdirSync(path.join(project, 'references'))
  // This use has no fallback, yet the rows that expect false still hold, so the references folder
  // doesn't count as part of the project's look.
  fs.writeFileSync(path.join(project, 'references', 'a.css'), 'a { color: var(--color-text) }')
  fs.writeFileSync(path.join(project, 'a.tsx'), source)
  expect(authority().active()).toEqual(relied ? { css, metadata } : null)
  // A preset that nothing relies on is moved aside under this name instead of being served.
  expect(fs.existsSync(path.join(store.rootPath(), 'theme.css.stock'))).toBe(!relied)
  // A second authority reads the outcome from the store: the kept theme is now manual, the other
  // one is gone.
  expect(authority().active()?.metadata.source.kind).toBe(relied ? 'manual' : undefined)
})

test('a theme edited by hand is an error, not an absent theme', () => {
  // The revision is computed for the edited CSS, so a stale revision isn't what makes this theme
  // unreadable.
  const css = `/* mine */${exampleTheme().css}`
  store.writeThemeState(css, { ...exampleTheme().metadata, revision: themeRevision(css, []) })
  expect(() => authority().active()).toThrow('The workspace theme could not be read')
})

test('the runtime carries fonts, theme and dark rule', () => {
  // The heavier face goes in first, while the rules are expected in order of weight.
  const theme = exampleTheme([{ ...face, weight: '700' }, face])
  const runtime = compileThemeRuntime(theme, () => font)
  const rule = (weight: number) => `@font-face {
  font-family: "Brand";
  src: url("data:font/woff2;base64,Zm9udCBieXRlcw==");
  font-weight: ${weight};
  font-style: normal;
  font-display: swap;
}`
  // Blank lines separate the blocks: one rule for each face, then `:root`, with the dark rule
  // last.
  const [first, second, root, ...rest] = runtime.css.split('\n\n')
  expect([first, second, root?.split('\n')[0]]).toEqual([rule(400), rule(700), ':root {'])
  expect(rest.at(-1)?.split('\n')[0]).toBe('@media (prefers-color-scheme: dark) {')
  // Bytes are hashed again when the runtime is compiled, so a changed font can't slip into a page.
  expect(() => compileThemeRuntime(theme, () => Buffer.from('x'))).toThrow('Managed font asset hash mismatch')
})

/**
 * The quote in the revision is escaped for the attribute, and `</style>` inside the CSS is broken
 * up so that it can't close the element early.
 */
const style = '<style data-quorvane-theme data-revision="r&quot;">a<\\/style></style>'
// A `</head>` inside a comment is passed over, a missing head is created, and an older theme
// element is replaced whatever its case or other attributes.
test.each([
  ['<html><!-- </head> --><head><b></head>', `<html><!-- </head> --><head><b>${style}</head>`],
  ['<html lang=en><body>', `<html lang=en><head>${style}</head><body>`],
  ['<p>', `<head>${style}</head><p>`],
  ['<head><STYLE x data-quorvane-theme>old</STYLE></head>', `<head>${style}</head>`],
])('the theme goes into %s', (document, themed) => {
  const theme = { revision: 'r"', css: 'a</style>' }
  expect(injectWorkspaceTheme(document, theme)).toBe(themed)
  // Injecting into a page that already carries the theme must change nothing.
  expect(injectWorkspaceTheme(themed, theme)).toBe(themed)
})

const meta = '<meta name="color-scheme" content="light dark">'
// An existing `data-theme` is replaced, an existing meta tag is not repeated, and a bare fragment
// gets its html and head after the doctype.
test.each([
  ['<html data-theme="light" lang="en"><head>', `<html lang="en" data-theme="dark"><head>\n${meta}`],
  [`<html data-theme='light'><head>${meta}`, `<html data-theme="dark"><head>${meta}`],
  ['<!doctype html><p>', `<!doctype html><html data-theme="dark">\n<head>\n${meta}\n</head><p></html>`],
])('dark mode for %s', (document, dark) => {
  expect(applyColorMode(document, 'dark')).toBe(dark)
  expect(applyColorMode(dark, 'dark')).toBe(dark)
})
