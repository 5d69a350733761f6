// Whether one property value takes its look from the theme.
import { COLOR_NAMES } from './color-names.ts'

/**
 * The keys also define `LiteralRule`, so a new literal rule can't be added without its message.
 */
const MESSAGES = {
  'literal-color': 'Use a known semantic color variable.',
  'literal-svg-paint': 'Use a known semantic color variable.',
  'literal-font-family': 'Use a known typography class or font variable.',
  'literal-font-size': 'Use a known typography class or font variable.',
  'literal-radius': 'Use a known radius variable.',
  'literal-spacing': 'Use a known spacing variable.',
  'literal-elevation': 'Use a known elevation variable.',
} as const
type LiteralRule = keyof typeof MESSAGES
export type ConformanceRule =
  LiteralRule | 'token-free-graph' | 'unknown-variable' | 'host-variable-redefinition'

/** Reports of one source file, by offset. */
export interface SourceReport {
  /**
   * Sets, because each reference, definition and class word is looked up here.
   */
  contract: { variables: ReadonlySet<string>; classes: ReadonlySet<string> }
  /**
   * Counts uses of the theme's variables and classes. The validator adds them up over all files to
   * tell whether a screen uses the theme at all.
   */
  knownUses: number
  findings: { rule: ConformanceRule; message: string; offset: number }[]
}

/**
 * Tested against lower-case, hyphenated names; the first match decides. Properties that match no
 * pattern, such as margin, width or the border shorthand, may hold any literal.
 */
const PROPERTIES: [RegExp, LiteralRule][] = [
  [/^(?:(?:box|text)-shadow|shadow-(?:color|offset|opacity|radius))$/, 'literal-elevation'],
  [
    /^(?:color|background(?:-color)?|(?:border|outline)(?:-[a-z]+)*-color|(?:text-decoration|caret)-color|fill|stroke)$/,
    'literal-color',
  ],
  [/^font-family$/, 'literal-font-family'],
  [/^font-size$/, 'literal-font-size'],
  [/^border(?:-[a-z]+)*-radius$/, 'literal-radius'],
  [/^(?:gap|row-gap|column-gap|padding(?:-.*)?)$/, 'literal-spacing'],
]
/**
 * These pass under every literal rule, but only as the whole value.
 */
const NEUTRAL = new Set(['transparent', 'currentcolor', 'none', 'inherit', 'initial', 'unset'])
const COLOR_NOTATION = /#[0-9a-f]{3,8}\b|\b(?:rgba?|hsla?|hwb|lab|lch|oklab|oklch|color)\s*\(/i
/**
 * Group 1 is the variable's name. A fallback is matched along with it, up to the next closing
 * parenthesis or the end of the value.
 */
const REFERENCE = /var\(\s*(--[\w-]+)\s*(?:,[^)]*(?:\)|$)|\))/g

/** Measures that the studio itself gives every screen, such as the room that a phone's status bar takes. */
const STUDIO_MEASURE = /^--(?:studio|tessaloom)-/

const isNeutral = (value: string) => NEUTRAL.has(value.trim().toLowerCase())

/**
 * Besides color notations, any word between non-letters counts if it is a color name, so
 * `url(hero-red.png)` is literal because of "red".
 */
const isLiteralColor = (value: string) =>
  !isNeutral(value) &&
  (COLOR_NOTATION.test(value) ||
    value
      .toLowerCase()
      .split(/[^a-z]+/)
      .some(word => COLOR_NAMES.has(word)))

/**
 * Brings script names to CSS form: `style.fontSize` becomes `style.font-Size`, then `font-Size`,
 * then `font-size`.
 */
function ruleOf(property: string): LiteralRule | undefined {
  const name = property
    .replace(/([a-z0-9])([A-Z])/g, '$1-$2')
    .replace(/^style\./, '')
    .toLowerCase()
  return PROPERTIES.find(([pattern]) => pattern.test(name))?.[1]
}

const report = (source: SourceReport, rule: LiteralRule, offset: number) =>
  source.findings.push({ rule, message: MESSAGES[rule], offset })

/** Counts the theme's variables in a value and reports all others; says whether there was any. */
function checkReferences(source: SourceReport, value: string, offset: number): boolean {
  const references = [...value.matchAll(REFERENCE)]
  for (const reference of references) {
    const name = reference[1]!
    // A studio measure falls between the two branches: it is neither counted as a use of the theme
    // nor reported.
    if (source.contract.variables.has(name)) source.knownUses++
    else if (!STUDIO_MEASURE.test(name))
      source.findings.push({
        rule: 'unknown-variable',
        message: `${name} is not part of the active token contract.`,
        offset: offset + reference.index,
      })
  }
  return references.length > 0
}

/**
 * Any reference ends the literal check, known or not, so `color: var(--brand, red)` is reported
 * once, for the unknown name. Color rules need a recognizable color, whereas the other rules
 * report every value that isn't neutral, even `padding: 0`.
 */
export function checkProperty(source: SourceReport, property: string, value: string, offset: number) {
  const referenced = checkReferences(source, value, offset)
  const rule = ruleOf(property)
  if (!rule || referenced) return
  if (rule === 'literal-color' ? isLiteralColor(value) : !isNeutral(value)) report(source, rule, offset)
}

/**
 * Unlike `checkProperty`, this looks for a literal color even beside a reference, so the fallback
 * in `var(--color-text, red)` is reported.
 */
export function checkSvgPaint(source: SourceReport, value: string, offset: number) {
  checkReferences(source, value, offset)
  if (isLiteralColor(value)) report(source, 'literal-svg-paint', offset)
}

/**
 * Only names in the contract are taken; a project may define other custom properties freely.
 */
export function checkDefinition(source: SourceReport, name: string, offset: number) {
  if (source.contract.variables.has(name))
    source.findings.push({
      rule: 'host-variable-redefinition',
      message: `${name} is owned by the host theme and cannot be redefined.`,
      offset,
    })
}
