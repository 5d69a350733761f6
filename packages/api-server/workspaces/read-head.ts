// What a foreign page says of itself in its head, in one pass however hostile the text is.
import { type Token, Tokenizer, TokenizerMode } from 'parse5'

export type Attributes = { [name: string]: string | undefined }

export function readHead(html: string) {
  const metas: Attributes[] = []
  const links: Attributes[] = []
  const titles: string[] = []
  let reading = false
  const text = ({ chars }: Token.CharacterToken) => {
    if (reading) titles[titles.length - 1] += chars
  }
  const ignore = () => {}
  const tokenizer = new Tokenizer(
    {},
    {
      onStartTag({ tagName, attrs }) {
        const attributes = Object.fromEntries(attrs.map(({ name, value }) => [name, value]))
        if (tagName === 'meta') metas.push(attributes)
        else if (tagName === 'link') links.push(attributes)
        else if (tagName === 'title') {
          titles.push('')
          reading = true
          tokenizer.state = TokenizerMode.RCDATA
        } else if (tagName === 'script' || tagName === 'style')
          tokenizer.state = tagName === 'script' ? TokenizerMode.SCRIPT_DATA : TokenizerMode.RAWTEXT
        tokenizer.lastStartTagName = tagName
      },
      onEndTag() {
        reading = false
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
  // Pictures in the page have titles too; the page's own comes first.
  return { metas, links, title: titles[0] ?? '' }
}
