// What other rooms ask of a theme: what screens may use, what changed, what still has no value.
import type { ThemeChange } from '@shared/studio/theme.ts'
import { parseTheme, TEMPLATE, type ThemeBlocks } from './stylesheet.ts'

/** The names open to screens; the palette behind the colour roles is not. */
export const THEME_CONTRACT = {
  variables: [...TEMPLATE.root.keys()].filter(name => !name.startsWith('--palette-')),
  classes: [...TEMPLATE.classes.keys()],
}

/** Every value under the name founders see: "--color-bg", "dark --color-bg", ".text-body font-size". */
function* namedValues(blocks: ThemeBlocks): Generator<[name: string, value: string]> {
  yield* blocks.root
  for (const [name, value] of blocks.dark) yield [`dark ${name}`, value]
  for (const [className, values] of blocks.classes)
    for (const [property, value] of values) yield [`.${className} ${property}`, value]
}

export function themeChanges(before: string, after: string): ThemeChange[] {
  const old = new Map(namedValues(parseTheme(before)))
  const changed = new Map(namedValues(parseTheme(after)))
  return [...namedValues(TEMPLATE)]
    .map(([name]) => ({ name, from: old.get(name)!, to: changed.get(name)! }))
    .filter(change => change.from !== change.to)
}

export const placeholderNames = (css: string): string[] =>
  [...namedValues(parseTheme(css))].filter(([, value]) => value === 'unset').map(([name]) => name)

/** Light colour roles ("accent-soft") to their values, one reference followed. */
export function themeColors(css: string): Map<string, string> {
  const { root } = parseTheme(css)
  const colors = [...root].filter(([name]) => name.startsWith('--color-'))
  return new Map(
    colors.map(([name, value]) => {
      const reference = /^var\(\s*(--[\w-]+)\s*\)$/.exec(value)?.[1]
      return [name.slice('--color-'.length), (reference && root.get(reference)) ?? value]
    }),
  )
}

/** The dark values for a document that follows the system instead of naming a mode. */
export function darkMediaBlock(css: string): string {
  const { dark } = parseTheme(css)
  return [
    '@media (prefers-color-scheme: dark) {',
    '  :root:not([data-theme="light"]) {',
    ...[...TEMPLATE.dark.keys()].map(name => `    ${name}: ${dark.get(name)};`),
    '  }',
    '}',
  ].join('\n')
}

const WEIGHT = '(?:[1-9][0-9]{0,2}|1000)'
const FONT_WEIGHT = new RegExp(`^(?:normal|bold|${WEIGHT})(?: ${WEIGHT})?$`)

/** A weight, or a range of weights, that a font face may declare. */
export const isFontWeight = (value: string): boolean => FONT_WEIGHT.test(value)
