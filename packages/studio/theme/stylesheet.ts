// Reads, checks and writes a theme stylesheet. A theme is data that ends up inside every rendered document, so only
// the template's blocks and names pass, and no value that could load something or leave its declaration.
import { replaceComments } from '../bundle/comments.ts'
import { THEME_TEMPLATE_CSS } from './template.ts'

type Values = Map<string, string>

export interface ThemeBlocks {
  root: Values
  dark: Values
  /** By class name without its dot. */
  classes: Map<string, Values>
}

export class ThemeError extends Error {
  override readonly name = 'ThemeError'
  readonly diagnostics: string[]
  constructor(diagnostics: string[]) {
    super(diagnostics.join('\n'))
    this.diagnostics = diagnostics
  }
}

const ROOT = ':root'
const DARK = '[data-theme="dark"]'
const CLASS = /^\.(text-[a-z0-9-]+)$/
/**
 * The value must start with something other than a space, so "--space-0:" and "--space-0 8px" are
 * both malformed.
 */
const DECLARATION = /^(--[\w-]+|[a-z][a-z-]*)\s*:\s*(\S[\s\S]*)$/
/**
 * Matches in any letter case. The backslash is refused because a CSS escape could spell url( in a
 * form this pattern doesn't see.
 */
const UNSAFE_VALUE = /url\(|expression\(|\/\*|\*\/|[@{}<>\\]/i

/**
 * An odd number of quotes splits a value into an even number of pieces: a"b gives two. Such a
 * quote would open a string that runs on past the declaration.
 */
const hasOddQuotes = (value: string) => ['"', "'"].some(quote => value.split(quote).length % 2 === 0)

interface Reading {
  blocks: ThemeBlocks
  diagnostics: string[]
  accepted: { selector: string; name: string; value: string }[]
}

/**
 * Walks from brace to brace; selector is null while outside a block. Text between two blocks
 * becomes part of the next selector, so it is reported there and not as stray.
 */
function splitBlocks(css: string) {
  const blocks: { selector: string; body: string }[] = []
  let stray = false
  let selector: string | null = null
  let end = 0
  for (const brace of css.matchAll(/[{}]/g)) {
    const text = css.slice(end, brace.index)
    end = brace.index + 1
    if (brace[0] === '{') {
      // A brace opened within a block marks the sheet as stray, yet the inner text becomes the new
      // selector. With a media rule around a whole theme the inner blocks are therefore still
      // read, and the one fault reported is the text outside blocks.
      stray ||= selector !== null
      selector = text
    } else if (selector === null) {
      stray = true
    } else {
      blocks.push({ selector: selector.trim(), body: text })
      selector = null
    }
  }
  return { blocks, stray: stray || selector !== null || css.slice(end).trim() !== '' }
}

function scan(css: string): Reading {
  const blocks: ThemeBlocks = { root: new Map(), dark: new Map(), classes: new Map() }
  const reading: Reading = { blocks, diagnostics: [], accepted: [] }
  const seen = new Set<string>()
  // Comments go first, so that braces and selectors inside them don't count as blocks.
  const split = splitBlocks(replaceComments(css, () => ''))
  for (const { selector, body } of split.blocks) {
    const className = CLASS.exec(selector)?.[1]
    if (!className && selector !== ROOT && selector !== DARK) {
      reading.diagnostics.push(`${selector} is not a theme block`)
    } else if (seen.has(selector)) {
      reading.diagnostics.push(`${selector} appears more than once`)
    } else {
      seen.add(selector)
      const values: Values = className ? new Map() : selector === ROOT ? blocks.root : blocks.dark
      // Entered before its declarations are read, so an empty class block counts as present and is
      // reported property by property.
      if (className) blocks.classes.set(className, values)
      readDeclarations(selector, body, values, reading)
    }
  }
  if (split.stray) reading.diagnostics.push('The theme has text outside its blocks')
  return reading
}

/**
 * Fills the given map and adds to the shared reading. A semicolon always ends a declaration, even
 * inside quotes: "a;b" leaves a piece with an odd quote, which is refused.
 */
function readDeclarations(selector: string, body: string, values: Values, reading: Reading) {
  for (const part of body.split(';')) {
    if (!part.trim()) continue
    const [, name, text] = DECLARATION.exec(part.trim()) ?? []
    if (!name || !text) {
      reading.diagnostics.push(`${selector} has a malformed declaration`)
      continue
    }
    // Brings a value written over several lines onto one, as the canonical text needs.
    const value = text.replace(/\s+/g, ' ')
    // Asked before the value is judged, so a second --space-0 with a url gives just the duplicate
    // message. The first value stays.
    if (values.has(name)) {
      reading.diagnostics.push(`${selector} defines ${name} more than once`)
    } else if (UNSAFE_VALUE.test(value) || hasOddQuotes(value)) {
      reading.diagnostics.push(`${selector} ${name} has a value a theme cannot carry`)
    } else {
      values.set(name, value)
      reading.accepted.push({ selector, name, value })
    }
  }
}

/** The template's own blocks: the names and the order of every theme. */
export const TEMPLATE: ThemeBlocks = scan(THEME_TEMPLATE_CSS).blocks

/**
 * Missing names come first in template order, then unknown ones in the sheet's order. A renamed
 * entry shows up in both lists.
 */
function compareNames(label: string, noun: string, values: Values, template: Values): string[] {
  return [
    ...[...template.keys()].filter(name => !values.has(name)).map(name => `${label} is missing ${name}`),
    ...[...values.keys()]
      .filter(name => !template.has(name))
      .map(name => `${label} defines ${name}, which is not a theme ${noun}`),
  ]
}

/**
 * An absent block and an empty one look the same here, and both are called missing instead of
 * listing each name.
 */
const compareBlock = (selector: string, values: Values, template: Values) =>
  values.size === 0 ? [`The theme is missing ${selector}`] : compareNames(selector, 'name', values, template)

function check({ blocks, diagnostics, accepted }: Reading): string[] {
  // Refused declarations never reached the maps, so comparing names now would report them a second
  // time as missing.
  if (diagnostics.length) return diagnostics
  return [
    ...compareBlock(ROOT, blocks.root, TEMPLATE.root),
    ...compareBlock(DARK, blocks.dark, TEMPLATE.dark),
    ...[...TEMPLATE.classes.keys()]
      .filter(name => !blocks.classes.has(name))
      .map(name => `The theme is missing .${name}`),
    ...[...blocks.classes].flatMap(([name, values]) => {
      const template = TEMPLATE.classes.get(name)
      return template
        ? compareNames(`.${name}`, 'property', values, template)
        : [`.${name} is not a theme class`]
    }),
    ...accepted.flatMap(({ selector, name, value }) =>
      [...value.matchAll(/var\(\s*(--[\w-]+)/g)]
        .map(reference => reference[1]!)
        .filter(reference => !TEMPLATE.root.has(reference))
        .map(reference => `${selector} ${name} refers to ${reference}, which is not a theme name`),
    ),
  ]
}

/** Everything wrong with a stylesheet as a theme; a valid one gives an empty list. */
export const validateTheme = (css: string): string[] => check(scan(css))

/**
 * Throws one ThemeError with the full list, so callers get blocks that have exactly the template's
 * names.
 */
export function parseTheme(css: string): ThemeBlocks {
  const reading = scan(css)
  const diagnostics = check(reading)
  if (diagnostics.length) throw new ThemeError(diagnostics)
  return reading.blocks
}

/**
 * Names and order come from the template, values from the sheet. The blocks must have passed
 * check, or an absent name would be written with the value "undefined".
 */
const formatBlock = (selector: string, values: Values, template: Values) =>
  `${selector} {\n${[...template.keys()].map(name => `  ${name}: ${values.get(name)};\n`).join('')}}\n`

/** The one canonical text of a valid theme: template order, one declaration a line. */
export function formatTheme(blocks: ThemeBlocks): string {
  const classes = [...TEMPLATE.classes].map(([name, template]) =>
    formatBlock(`.${name}`, blocks.classes.get(name) ?? new Map(), template),
  )
  // Each block ends with its own line break, so this join leaves a blank line after :root and
  // after the dark block, while the classes follow one another without one.
  return [
    formatBlock(ROOT, blocks.root, TEMPLATE.root),
    formatBlock(DARK, blocks.dark, TEMPLATE.dark),
    classes.join(''),
  ].join('\n')
}

export function isCanonicalTheme(css: string): boolean {
  const reading = scan(css)
  // The check has to run first, as formatTheme relies on complete blocks. A valid sheet with a
  // comment, another order or other spacing still fails the exact comparison.
  return check(reading).length === 0 && css === formatTheme(reading.blocks)
}
