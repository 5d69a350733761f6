/*
 * Checks the theme rules against the template and one example sheet, often by editing that sheet
 * and comparing the exact diagnostics. The cases follow a theme from its text through validation,
 * parsing and formatting to the questions asked of it: what changed, which colours it has and what
 * its dark block holds. The last tests pin font weights and the hashed text behind a revision,
 * where a different result would mean that stored revisions no longer match.
 */
import { expect, test } from 'vitest'
import {
  darkMediaBlock,
  isFontWeight,
  placeholderNames,
  THEME_CONTRACT,
  themeChanges,
  themeColors,
} from './questions.ts'
import { canonicalJson, themeRevision } from './revision.ts'
import { formatTheme, isCanonicalTheme, parseTheme, ThemeError, validateTheme } from './stylesheet.ts'
import { THEME_TEMPLATE_CSS } from './template.ts'
import { exampleTheme } from './testing/example-theme.ts'

const { css } = exampleTheme()
const CLASSES = 'body caption data heading label meta mono rowsub rowtitle title'.split(' ')
/**
 * A string pattern replaces its first match alone, which is why editing '  line-height' below
 * touches just .text-body.
 */
const replaced = (from: string | RegExp, to: string) => css.replace(from, to)

test('the template is a canonical theme whose values are still open', () => {
  expect(isCanonicalTheme(THEME_TEMPLATE_CSS)).toBe(true)
  const open = placeholderNames(THEME_TEMPLATE_CSS)
  // These 87 are unset values from the whole sheet, class properties included. The 87 below counts
  // the names in :root, so the two numbers can change apart.
  expect([open.length, open[0], open.at(-1)]).toEqual([
    87,
    '--border-width-hairline',
    '.text-title letter-spacing',
  ])
  expect(parseTheme(THEME_TEMPLATE_CSS).root.size).toBe(87)
  // The 63 variables are the 87 names of :root less its 24 palette names.
  expect([THEME_CONTRACT.variables.length, THEME_CONTRACT.classes]).toEqual([
    63,
    CLASSES.map(name => `text-${name}`),
  ])
})

const MISSING = [
  'The theme is missing :root',
  'The theme is missing [data-theme="dark"]',
  ...CLASSES.map(name => `The theme is missing .text-${name}`),
]

// Diagnostics are compared in order. A sheet with a scanning fault reports that fault alone: the
// broken --space-0 isn't also called missing.
test.each([
  ['an empty sheet', '', MISSING],
  ['only comments', '/* :root { } */\n/**/', MISSING],
  ['a rule around a block', `@media print { ${css} }`, ['The theme has text outside its blocks']],
  ['an unclosed block', `${css} p {`, ['The theme has text outside its blocks']],
  ['another quote', replaced('"dark"', "'dark'"), [`[data-theme='dark'] is not a theme block`]],
  ['a second root block', `${css}:root { --x: 1 }`, [':root appears more than once']],
  [
    'a broken declaration',
    replaced('--space-0: 8px', '--space-0 8px'),
    [':root has a malformed declaration'],
  ],
  [
    'a name given twice',
    replaced('--space-0: 8px;', '--space-0: 8px; --space-0: url(x);'),
    [':root defines --space-0 more than once'],
  ],
  ...['Url(x)', 'a"b', 'a\\b', 'EXPRESSION(1)', '</style>', '@x'].map(
    value =>
      [
        `the value ${value}`,
        replaced('--space-0: 8px', `--space-0: ${value}`),
        [':root --space-0 has a value a theme cannot carry'],
      ] as [string, string, string[]],
  ),
  [
    'other names',
    replaced('--space-0:', '--space-x:')
      .replace('  line-height', '  line-width')
      .replace('.text-title', '.text-x'),
    [
      ':root is missing --space-0',
      ':root defines --space-x, which is not a theme name',
      'The theme is missing .text-title',
      '.text-body is missing line-height',
      '.text-body defines line-width, which is not a theme property',
      '.text-x is not a theme class',
    ],
  ],
  [
    'a reference to nothing',
    replaced('--color-bg: var(--palette-neutral-0)', '--color-bg: var( --brand )'),
    [':root --color-bg refers to --brand, which is not a theme name'],
  ],
  ['a value over two lines', replaced('Inter, sans-serif', 'Inter,\n    sans-serif'), []],
])('%s', (_, sheet, diagnostics) => {
  expect(validateTheme(sheet)).toEqual(diagnostics)
  if (diagnostics.length) expect(() => parseTheme(sheet)).toThrow(new ThemeError(diagnostics))
})

test('another order and spacing is the same theme, not its canonical text', () => {
  // Canonical text has a blank line after :root and after the dark block but none between classes,
  // so this yields three pieces, and :root can be moved to the end.
  const [root, ...rest] = css.split('\n\n')
  const loose = `/* ours */${rest.join('\n\n').replaceAll(';\n', ' ;\n\n')}${root}`
  expect([validateTheme(loose), isCanonicalTheme(loose)]).toEqual([[], false])
  expect(formatTheme(parseTheme(loose))).toBe(css)
})

test('changes, colours and the dark rule are told by name', () => {
  // Anchored to the dark block's header, so that a --color-accent in :root keeps its value.
  const changed = replaced(/(dark"\] \{\n {2}--color-accent: )[^;]*/, '$1#000').replace(
    '--space-9: 8px',
    '--space-9: 9px',
  )
  expect(themeChanges(css, css)).toEqual([])
  expect(themeChanges(css, changed)).toEqual([
    { name: '--space-9', from: '8px', to: '9px' },
    { name: 'dark --color-accent', from: 'var(--palette-accent-400)', to: '#000' },
  ])
  expect(themeColors(css).get('bg')).toBe('#ffffff')
  // One reference is followed and no more: bg leads to the palette entry, whose own var(--space-0)
  // is returned as it stands.
  expect(
    themeColors(replaced('--palette-neutral-0: #ffffff', '--palette-neutral-0: var(--space-0)')).get('bg'),
  ).toBe('var(--space-0)')
  const dark = darkMediaBlock(changed).split('\n')
  expect(dark.slice(0, 3)).toEqual([
    '@media (prefers-color-scheme: dark) {',
    '  :root:not([data-theme="light"]) {',
    '    --color-accent: #000;',
  ])
  // Two opening lines, 16 dark roles and two closing braces.
  expect(dark).toHaveLength(20)
})

// Rows holding ranges are split at a bar because a range has a space in it. The bar at the end of
// the last row adds the empty string as a case.
test.each([
  ['400 1000 normal bold', true, ' '],
  ['100 900|bold 700|normal 700', true, '|'],
  ['0 050 1001 lighter', false, ' '],
  ['400  700|700 bold| 400|', false, '|'],
])('font weights %s', (weights, valid, separator) => {
  expect(weights.split(separator).map(isFontWeight)).toEqual(weights.split(separator).map(() => valid))
})

test('revisions are the same on every machine', () => {
  // Keys sort as text, so "10" comes before "9", and b before B. An undefined member is dropped,
  // while an undefined array item becomes null to keep its position.
  expect(canonicalJson({ b: [undefined, 0.5, 'é/"\u0001'], B: 2, a: undefined, 10: null, 9: true })).toBe(
    '{"10":null,"9":true,"b":[null,0.5,"é/\\"\\u0001"],"B":2}',
  )
  // JSON.stringify would turn NaN into null without a word; here it must throw.
  expect(() => canonicalJson({ a: Number.NaN })).toThrow('Theme revision cannot contain a non-finite number')
  expect(() => canonicalJson(undefined)).toThrow('Theme revision cannot contain undefined')
  // SHA-256 of {"css":"x","fontFaces":[]}
  expect(themeRevision('x', [])).toBe('bfdad07c84533903a3a7fd675ff31e7ddafe52408dbb723c68a617ca5c777c40')
})
