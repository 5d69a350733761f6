/*
 * Writes small source trees into a temporary folder and compares the findings of the conformance
 * check with what is expected. Two tables look at rule names alone, one for CSS declarations and
 * one for script expressions, and both add a known use so that the finding for a theme-free screen
 * stays out of the results. The remaining tests cover exact positions, inputs that can't be read
 * and pages with nothing to judge.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { THEME_CONTRACT } from '../questions.ts'
import { validateTokenConformance } from './validate.ts'

let root: string
beforeEach(() => {
  root = fs.mkdtempSync(path.join(os.tmpdir(), 'conformance-'))
})
afterEach(() => fs.rmSync(root, { recursive: true }))

/**
 * Paths to check are the written files unless given separately, which lets a test name files that
 * don't exist or lie outside the folder.
 */
function check(files: Record<string, string>, inputPaths = Object.keys(files)) {
  for (const [name, text] of Object.entries(files)) {
    fs.mkdirSync(path.dirname(path.join(root, name)), { recursive: true })
    fs.writeFileSync(path.join(root, name), text)
  }
  return validateTokenConformance({ workspaceRoot: root, inputPaths, contract: THEME_CONTRACT })
}
/**
 * Findings come sorted by place, so the expected rules are listed in source order.
 */
const rules = (files: Record<string, string>) => check(files).map(({ rule }) => rule)

// Shorthands such as border and font aren't judged, a value with a reference is judged by the
// variable's name, and a custom property is a problem only if the contract already has it. Text in
// comments counts for nothing.
test.each([
  ['padding: 0', ['literal-spacing']],
  ['padding: var(--space-0)', []],
  ['margin: 4px; width: 10px; border: 1px solid red; font: 12px Arial', []],
  ['color: inherit; box-shadow: none; fill: currentColor', []],
  ['color: var(--brand, red)', ['unknown-variable']],
  ['padding-top: calc(var(--studio-safe-top, 0px) + var(--space-2))', []],
  ['--color-bg: #fff', ['host-variable-redefinition']],
  ['--brand: #fff', []],
  ['background: url(hero-red.png)', ['literal-color']],
  ['background: url(#gradient)', []],
  ['background: linear-gradient(RGB(0 0 0), transparent)', ['literal-color']],
  ['border-top-color: #abcd; outline-color: oklch(1 0 0)', ['literal-color', 'literal-color']],
  [
    'font-family: Arial; font-size: 12px; border-top-left-radius: 4px; text-shadow: 0 0 1px',
    ['literal-font-family', 'literal-font-size', 'literal-radius', 'literal-elevation'],
  ],
  ['/* color: red; */ color: /* red */ var(--color-text)', []],
])('the declaration %s', (declaration, expected) => {
  // A use of its own, so that only the declaration counts.
  expect(rules({ 'a.css': `p{${declaration}}\na:hover { gap: var(--space-1) }` })).toEqual(expected)
})

// Only literal values are judged, so shorthand properties, spreads and `size` pass, and so does a
// `stroke` whose string sits in braces. The number 0x4 is read like any other size. The last row
// is never closed and must still give its finding, as the parser recovers from errors.
test.each([
  [
    '{ shadowColor: "#000", fontSize: 14, borderTopLeftRadius: 0x4 }',
    ['literal-elevation', 'literal-font-size', 'literal-radius'],
  ],
  [
    '{ borderColor: `red`, border: "1px solid red", "paddingInline": "4px" }',
    ['literal-color', 'literal-spacing'],
  ],
  [
    '{ "--space-1": "4px", color, ...style, fontSize: size, padding: "var(--space-1)" }',
    ['host-variable-redefinition'],
  ],
  ['<path fill="none" stroke="#333" />', ['literal-svg-paint']],
  ['<path fill="var(--color-text, red)" stroke={"#333"} />', ['literal-svg-paint']],
  ['<path fill="var(--mine)" />', ['unknown-variable']],
  ['css`color: $'.concat('{pick}; padding: 4px`'), ['literal-spacing']],
  ['<p style={{ color: "tan" }', ['literal-color']],
])('the script %s', (code, expected) => {
  expect(rules({ 'a.tsx': `const use = <p className="wide text-body" />\nconst x = ${code}` })).toEqual(
    expected,
  )
})

test('findings name their place, once, in order', () => {
  // Neither file uses a known variable or class, so one more finding is expected for the first
  // file in sorted order, a/a.js.
  const found = check({
    'b.css': '\n  p {\n    color: red; gap: var(--x) var(--x)\n  }',
    'a/a.js': 'const s = { color: "red" }',
  })
  const at = (
    file: string,
    line: number,
    column: number,
    snippet: string,
    rule: string,
    message: string,
  ) => ({
    file,
    line,
    column,
    snippet,
    rule,
    message,
  })
  const unused = 'Renderable source does not use any known variable or typography class.'
  const unknown = '--x is not part of the active token contract.'
  const color = 'Use a known semantic color variable.'
  const line = 'color: red; gap: var(--x) var(--x)'
  // In b.css, `red` follows four spaces and the seven characters of `color: `, hence column 12.
  // The two uses of `--x` differ only in column, which is enough to keep both.
  expect(found).toEqual([
    at('a/a.js', 1, 1, 'const s = { color: "red" }', 'token-free-graph', unused),
    at('a/a.js', 1, 20, 'const s = { color: "red" }', 'literal-color', color),
    at('b.css', 3, 12, line, 'literal-color', color),
    at('b.css', 3, 22, line, 'unknown-variable', unknown),
    at('b.css', 3, 31, line, 'unknown-variable', unknown),
  ])
})

test('what may not be read is named', () => {
  fs.mkdirSync(path.join(root, 'folder.css'))
  fs.mkdirSync(path.join(root, 'real'))
  fs.writeFileSync(path.join(root, 'real', 'a.css'), 'p { gap: var(--space-1) }')
  // The link's target lies inside the workspace, and a path through it is refused all the same.
  fs.symlinkSync(path.join(root, 'real'), path.join(root, 'linked'))
  // Padded to exactly 2 * 1024 * 1024 bytes, which is still allowed; over.css has one space more.
  const full = 'p { gap: var(--space-1) }'.padEnd(2097152)
  const found = check({ 'full.css': full, 'over.css': `${full} `, 'page.html': '<p style="color: red">' }, [
    '/etc/passwd',
    '../a.css',
    'react/index.js',
    'lucide-react/dist/a.js',
    'gone.tsx',
    'linked/a.css',
    'folder.css',
    'full.css',
    'over.css',
    'page.html',
  ])
  // Four inputs give no finding: the two host modules may be absent, full.css is just within the
  // limit and uses the theme, and page.html isn't a kind that is analysed.
  expect(Object.fromEntries(found.map(({ file, message }) => [file, message]))).toEqual({
    '/etc/passwd': 'Input path is outside the workspace.',
    '../a.css': 'Input path is outside the workspace.',
    'gone.tsx': 'Input source is unavailable in the workspace.',
    'linked/a.css': 'Input source contains a symlink.',
    'folder.css': 'Input path is outside the workspace.',
    'over.css': 'Input source exceeds the 2 MiB validation limit.',
  })
})

test('a page without component sources is not judged', () => {
  // Both inputs are skipped, so there is no authored file that could be blamed for not using the
  // theme.
  expect(check({ 'page.html': '<p>' }, ['page.html', 'react/index.js'])).toEqual([])
})
