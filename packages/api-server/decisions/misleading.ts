// What is approved must read as it is. Only what no language and no picture needs is refused here. Everything else that
// can't be seen, such as the marks within Arabic and Hebrew, shows by its number where the founder reads it.
const MISLEADING = [
  /[\u202d\u202e]/,
  // These turn what follows around, though no letter in it is read from right to left.
  /(?:[\u202b\u2067]|\u2068[^\p{L}\u2068]{0,99}[\u200f\u061c])(?![^\u202c\u2069]{0,99}(?=\p{L})[\u0590-\u08ff\ufb1d-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}])/u,
  // Letters that no font draws: only flags are spelled with them.
  /(?<!\u{1f3f4}[\u{e0030}-\u{e007a}]{0,5})[\u{e0020}-\u{e007f}]/u,
  // Each chooses how the sign before it is drawn. One is enough, and only Chinese signs have so many forms.
  /(?<!\p{Script=Han})[\u{e0100}-\u{e01ef}]|[\ufe00-\ufe0f]{3}/u,
]

/** The first that there is, with the words around it; each shows as its number. */
export function misleadingIn(value: unknown): string | null {
  if (typeof value === 'object' && value !== null) {
    for (const part of Object.entries(value).flat()) {
      const found = misleadingIn(part)
      if (found) return found
    }
    return null
  }
  if (typeof value !== 'string') return null
  for (const form of MISLEADING) {
    const { index, 0: found } = form.exec(value) ?? {}
    if (index === undefined || !found) continue
    const before = [...value.slice(0, index)].slice(-WORDS_AROUND)
    const after = [...value.slice(index + found.length)].slice(0, WORDS_AROUND)
    return `${shown(before)}${[...found].map(numberOf).join('')}${shown(after)}`
  }
  return null
}

const WORDS_AROUND = 20

const numberOf = (sign: string) => `[U+${sign.codePointAt(0)!.toString(16).toUpperCase()}]`

const shown = (signs: string[]) =>
  signs.map(sign => (/[\p{Cf}\p{Cc}]/u.test(sign) ? numberOf(sign) : sign)).join('')

/** Each becomes a sign that is seen. */
export const withoutMisleading = (text: string) =>
  MISLEADING.reduce((rest, form) => rest.replace(new RegExp(form, `g${form.flags}`), '\ufffd'), text)
