// The words of a letter that came as a page only, in one pass however hostile it is.
import { type Token, Tokenizer, TokenizerMode } from 'parse5'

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
  const text = ({ chars }: Token.CharacterToken) => {
    const words = chars.replace(/\s+/g, ' ')
    if (!unseen && (line || words !== ' ')) line += words
  }
  const ignore = () => {}
  const tokenizer = new Tokenizer(
    {},
    {
      onStartTag({ tagName }) {
        if (UNSEEN.has(tagName)) unseen ??= tagName
        if (tagName === 'script' || tagName === 'style')
          tokenizer.state = tagName === 'script' ? TokenizerMode.SCRIPT_DATA : TokenizerMode.RAWTEXT
        tokenizer.lastStartTagName = tagName
        if (tagName === 'br') endLine()
        else if (tagName === 'blockquote') {
          breakLine()
          quotes++
        } else if (BLOCKS.has(tagName)) breakLine()
      },
      onEndTag({ tagName }) {
        if (tagName === unseen) unseen = null
        if (tagName === 'blockquote') {
          breakLine()
          quotes = Math.max(0, quotes - 1)
        } else if (BLOCKS.has(tagName)) breakLine()
      },
      onCharacter: text,
      onWhitespaceCharacter: text,
      onNullCharacter: ignore,
      onComment: ignore,
      onDoctype: ignore,
      onEof: ignore,
    },
  )
  tokenizer.write(html, true)
  endLine()
  return lines.join('\n').trim()
}
