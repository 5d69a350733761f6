import { BOARD_STYLE } from './board.ts'

/** Estimated without a font engine, so that both processes place everything at the same coordinates. */
export function boardTextHeight(text: string | undefined, width: number, size: number): number {
  if (!text) return 0
  let lines = 0
  for (const paragraph of text.split('\n')) {
    lines++
    let used = 0
    for (const word of paragraph.match(/\S*\s|\S+/gu) ?? []) {
      const characters = Array.from(word, character => size * characterFactor(character))
      const wordWidth = characters.reduce((sum, character) => sum + character, 0)
      if (used > 0 && used + wordWidth > width) {
        lines++
        used = 0
      }
      // A word longer than a line breaks between characters.
      for (const character of characters) {
        if (used > 0 && used + character > width) {
          lines++
          used = 0
        }
        used += character
      }
    }
  }
  return lines * size * BOARD_STYLE.lineHeight
}

function characterFactor(character: string): number {
  if (character === '\t') return 4
  if (character.codePointAt(0)! > 127) return 1.15
  if (/[WM@]/.test(character)) return 1
  if (/[il.,'!| ]/.test(character)) return 0.35
  return /[A-Z]/.test(character) ? 0.8 : 0.66
}
