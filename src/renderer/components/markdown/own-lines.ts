// Markdown runs the lines of a paragraph together, since some writers wrap theirs. Most who end a line mean it: in an
// address, at the end of a letter, with a few words on each.

/** Whoever wraps does so between these columns. */
const NARROWEST = 60
const WIDEST = 120

interface Piece {
  type: string
  value?: string
  children?: Piece[]
  position?: { start: { offset?: number }; end: { offset?: number } }
}

/** Each line but the last ends where the next word had no room. */
function isWrapped(paragraph: string): boolean {
  const lines = paragraph.split('\n').map(line => line.replace(/^[\s>]+/, '').trimEnd())
  return lines.slice(1).every((next, index) => {
    const { length } = lines[index]!
    return length <= WIDEST && length + `${next} `.indexOf(' ') + 1 > NARROWEST
  })
}

/** A remark plugin that keeps the lines that were meant, or `all`: nobody wraps what they type into a field. */
export const ownLines =
  ({ all = false } = {}) =>
  (page: Piece, file: { toString(): string }) => {
    const source = String(file)
    const isMeant = ({ position }: Piece) =>
      all || !isWrapped(source.slice(position?.start.offset, position?.end.offset))
    const keepIn = (piece: Piece, isKept: boolean) => {
      piece.children = piece.children?.flatMap(child => {
        if (isKept && child.type === 'text') return linesOf(child.value!)
        keepIn(child, child.type === 'paragraph' ? isMeant(child) : isKept)
        return child
      })
    }
    keepIn(page, false)
  }

const linesOf = (text: string): Piece[] =>
  text
    .split(/\r?\n/)
    .flatMap((value, index) => [...(index ? [{ type: 'break' }] : []), { type: 'text', value }])
