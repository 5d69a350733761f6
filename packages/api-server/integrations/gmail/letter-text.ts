// The words of a letter that came as a page only.
import { readTags } from '../../read-tags.ts'

const BLOCKS = new Set('address article div h1 h2 h3 h4 h5 h6 hr li ol p pre section table tr ul'.split(' '))
/** Nobody reads what these hold. */
const UNSEEN = new Set(['head', 'script', 'style', 'title'])

/** What it quotes begins with ">", as in a plain letter. */
export function letterText(html: string): string {
  const lines: string[] = []
  /** Empty, or more than a space: so nothing is looked at again for each of a hundred thousand tags. */
  let line = ''
  let quotes = 0
  let unseen: string | null = null
  const endLine = () => {
    lines.push(line && '> '.repeat(Math.min(quotes, 5)) + line.trim())
    line = ''
  }
  const breakLine = () => {
    if (line) endLine()
  }
  readTags(html, {
    onStart({ tagName }) {
      if (UNSEEN.has(tagName)) unseen ??= tagName
      if (tagName === 'br') endLine()
      else if (tagName === 'blockquote') {
        breakLine()
        quotes++
      } else if (BLOCKS.has(tagName)) breakLine()
    },
    onEnd({ tagName }) {
      if (tagName === unseen) unseen = null
      if (tagName === 'blockquote') {
        breakLine()
        quotes = Math.max(0, quotes - 1)
      } else if (BLOCKS.has(tagName)) breakLine()
    },
    onText(text) {
      const words = text.replace(/\s+/g, ' ')
      if (!unseen && (line || words !== ' ')) line += words
    },
  })
  endLine()
  return lines.join('\n').trim()
}
