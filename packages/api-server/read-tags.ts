// A foreign page tag by tag, in one pass however hostile it is.
import { type Token, Tokenizer, TokenizerMode } from 'parse5'

/** What looks like a tag in these is text. */
const HOLDS_TEXT = new Map([
  ['script', TokenizerMode.SCRIPT_DATA],
  ['style', TokenizerMode.RAWTEXT],
  ['title', TokenizerMode.RCDATA],
])

interface Reader {
  onStart(tag: Token.TagToken): void
  onEnd(tag: Token.TagToken): void
  onText(text: string): void
}

export function readTags(html: string, { onStart, onEnd, onText }: Reader) {
  const onCharacter = ({ chars }: Token.CharacterToken) => onText(chars)
  const ignore = () => {}
  const tokenizer = new Tokenizer(
    {},
    {
      onStartTag(tag) {
        onStart(tag)
        // Machines write letters with “<title/>”, to which all their words would belong.
        if (!tag.selfClosing) tokenizer.state = HOLDS_TEXT.get(tag.tagName) ?? tokenizer.state
        tokenizer.lastStartTagName = tag.tagName
      },
      onEndTag: onEnd,
      onCharacter,
      onWhitespaceCharacter: onCharacter,
      onNullCharacter: ignore,
      onComment: ignore,
      onDoctype: ignore,
      onEof: ignore,
    },
  )
  tokenizer.write(html, true)
}
