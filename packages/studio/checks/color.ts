// Colours as computed styles write them, and the WCAG 2 measures between them.

/** Channels from 0 to 255, opacity from 0 to 1. */
export interface Color {
  r: number
  g: number
  b: number
  a: number
}

const NAMED: Record<string, Color> = {
  transparent: { r: 0, g: 0, b: 0, a: 0 },
  white: { r: 255, g: 255, b: 255, a: 1 },
  black: { r: 0, g: 0, b: 0, a: 1 },
}

/**
 * Gives null when one of the first three channels is missing or a value is not finite, so a NaN
 * from Number() never gets into a Color. Missing opacity means opaque.
 */
const color = ([r, g, b, a = 1]: number[]): Color | null =>
  r === undefined || g === undefined || b === undefined || ![r, g, b, a].every(Number.isFinite)
    ? null
    : { r, g, b, a }

/**
 * Three or four digits are doubled: 1af becomes 11, aa, ff, which is 17, 170, 255. The caller's
 * pattern has already ensured hex digits and a valid length.
 */
function parseHex(digits: string): Color | null {
  const pairs = digits.length < 5 ? [...digits].map(digit => digit + digit) : (digits.match(/../g) ?? [])
  const [r, g, b, a = 255] = pairs.map(pair => Number.parseInt(pair, 16))
  return color([r!, g!, b!, a / 255])
}

/**
 * Commas, spaces and the slash all separate alike. A percentage is taken of 255 for a channel but
 * of 1 for the fourth piece, so 100% gives 255 and 50% opacity gives 0.5. Channels out of range
 * are kept as written.
 */
function parseRgb(text: string): Color | null {
  const pieces = text
    .replace('/', ' ')
    .split(/[\s,]+/)
    .filter(Boolean)
  if (pieces.length !== 3 && pieces.length !== 4) return null
  return color(
    pieces.map((piece, index) => {
      const percent = piece.endsWith('%')
      const value = Number(percent ? piece.slice(0, -1) : piece)
      if (!percent) return value
      return index === 3 ? value / 100 : (value * 255) / 100
    }),
  )
}

/** Null for any other colour function or name: then nothing is judged. */
export function parseCssColor(text: string): Color | null {
  const value = text.trim().toLowerCase()
  // An own-property check, since a plain lookup would return inherited members for a word like
  // 'constructor'.
  if (Object.hasOwn(NAMED, value)) return NAMED[value]!
  const hex = /^#([0-9a-f]{3,4}|[0-9a-f]{6}|[0-9a-f]{8})$/.exec(value)?.[1]
  if (hex) return parseHex(hex)
  const rgb = /^rgba?\((.*)\)$/.exec(value)?.[1]
  return rgb === undefined ? null : parseRgb(rgb)
}

/**
 * Channels are weighted by opacity and divided by the resulting one. Half-transparent black over
 * 238, 238, 255 gives 119, 119, 127.5 at opacity 1. Two fully transparent layers return early, as
 * the division would be by zero.
 */
export function compositeOver(top: Color, bottom: Color): Color {
  const below = bottom.a * (1 - top.a)
  const a = top.a + below
  if (a <= 0) return { r: 0, g: 0, b: 0, a: 0 }
  const mix = (channel: 'r' | 'g' | 'b') => (top[channel] * top.a + bottom[channel] * below) / a
  return { r: mix('r'), g: mix('g'), b: mix('b'), a }
}

/**
 * Channels are made linear before weighting, so black yields 0 and white 1. Opacity is ignored:
 * blend translucent colours with compositeOver first.
 */
function luminance({ r, g, b }: Color): number {
  const linear = (channel: number) => {
    const s = channel / 255
    return s <= 0.03928 ? s / 12.92 : ((s + 0.055) / 1.055) ** 2.4
  }
  return 0.2126 * linear(r) + 0.7152 * linear(g) + 0.0722 * linear(b)
}

/**
 * Sorting makes the order of arguments irrelevant. Black and white give 1.05 / 0.05 = 21, equal
 * colours give 1.
 */
export function contrastRatio(first: Color, second: Color): number {
  const [darker, lighter] = [luminance(first), luminance(second)].sort((a, b) => a - b)
  return (lighter! + 0.05) / (darker! + 0.05)
}

/** WCAG 2 AA: large text needs less. */
export const requiredContrast = (fontSizePx: number, fontWeight: number): number =>
  fontSizePx >= 24 || (fontSizePx >= 18.66 && fontWeight >= 700) ? 3 : 4.5

/**
 * Clamps and then rounds, so 127.5 becomes 80 and -3 becomes 00. Opacity is lost.
 */
export function toHex({ r, g, b }: Color): string {
  const digits = (channel: number) =>
    Math.round(Math.min(255, Math.max(0, channel)))
      .toString(16)
      .padStart(2, '0')
  return `#${digits(r)}${digits(g)}${digits(b)}`
}
