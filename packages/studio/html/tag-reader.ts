// Finds the real tags of an HTML text the way a browser does: what merely looks like a tag inside a comment, a
// script or a style is not one.
import { Token, Tokenizer, TokenizerMode } from 'parse5'
import { escapeAttribute } from './escape.ts'
import { ForeignContent } from './foreign-content.ts'

// With scripts on, which they are wherever a studio document is shown.
const RAW_TEXT = new Set([
  'iframe',
  'noembed',
  'noframes',
  'noscript',
  'plaintext',
  'script',
  'style',
  'textarea',
  'title',
  'xmp',
])

interface RawText {
  contentEnd: number
  elementEnd: number
}

export class HtmlTag {
  readonly kind: 'start' | 'end'
  /** Lower case. */
  readonly name: string
  readonly start: number
  readonly end: number
  /** Where the raw text of a script, style or the like ends, and then the element itself; else both are `end`. */
  readonly contentEnd: number
  readonly elementEnd: number
  readonly #html: string
  readonly #attributes: readonly Token.Attribute[]

  constructor(html: string, { type, tagName, attrs, location }: Token.TagToken, rawText?: RawText) {
    this.kind = type === Token.TokenType.END_TAG ? 'end' : 'start'
    this.name = tagName
    this.start = location!.startOffset
    this.end = location!.endOffset
    this.contentEnd = rawText?.contentEnd ?? this.end
    this.elementEnd = rawText?.elementEnd ?? this.end
    this.#html = html
    this.#attributes = attrs
  }

  /** The text between the name and the closing ">". */
  get attributes(): string {
    return this.#html.slice(this.start + this.name.length + (this.kind === 'end' ? 2 : 1), this.end - 1)
  }

  /** The value as a browser reads it, '' for a bare attribute, null for an absent one. */
  attribute(name: string): string | null {
    return this.#attributes.find(attribute => attribute.name === name)?.value ?? null
  }

  /** The start tag with another value of one attribute. */
  with(name: string, value: string): string {
    const written = this.#attributes.map(
      attribute =>
        ` ${attribute.name}="${escapeAttribute(attribute.name === name ? value : attribute.value)}"`,
    )
    return `<${this.name}${written.join('')}>`
  }
}

export function* scanTags(html: string): Generator<HtmlTag> {
  const foreign = new ForeignContent()
  for (let from = 0; from < html.length; ) {
    const next = tagReader(html, from)
    from = html.length
    for (let token = next(); token; token = next(foreign.isOpen)) {
      const isStart = token.type === Token.TokenType.START_TAG
      if (!isStart) foreign.leave(token)
      const isRawText = isStart && foreign.enter(token) && RAW_TEXT.has(token.tagName)
      const rawText = isRawText ? endOfRawText(html, token.tagName, token.location!.endOffset) : undefined
      yield new HtmlTag(html, token, rawText)
      if (!rawText) continue
      from = rawText.elementEnd
      break
    }
  }
}

/** Answers one tag after the other; unfinished ones are none. */
function tagReader(html: string, from: number, state: Tokenizer['state'] = TokenizerMode.DATA) {
  const found: Token.TagToken[] = []
  const take = (tag: Token.TagToken) => {
    tag.location!.startOffset += from
    tag.location!.endOffset += from
    found.push(tag)
    tokenizer.pause()
  }
  const ignore = () => {}
  const tokenizer = new Tokenizer(
    { sourceCodeLocationInfo: true },
    {
      onStartTag: take,
      onEndTag: take,
      onComment: ignore,
      onDoctype: ignore,
      onCharacter: ignore,
      onWhitespaceCharacter: ignore,
      onNullCharacter: ignore,
      onEof: ignore,
    },
  )
  tokenizer.state = state
  tokenizer.lastStartTagName = 'script'
  let isPaused = false
  return (inForeignContent = false): Token.TagToken | undefined => {
    tokenizer.inForeignNode = inForeignContent
    if (isPaused) tokenizer.resume()
    else tokenizer.write(html.slice(from), true)
    isPaused = found.length > 0
    return found.pop()
  }
}

/** Most scripts are long and hold no comment, so that their first end tag is the real one. */
function endOfRawText(html: string, name: string, from: number): RawText {
  const unfinished = { contentEnd: html.length, elementEnd: html.length }
  if (name === 'plaintext') return unfinished
  const endTag = new RegExp(`</${name}(?=[\\s/>])`, 'gi')
  endTag.lastIndex = from
  const found = endTag.exec(html)
  if (!found) return unfinished
  const isEscaped = name === 'script' && html.slice(from, found.index).includes('<!--')
  const next = isEscaped ? tagReader(html, from, TokenizerMode.SCRIPT_DATA) : tagReader(html, found.index)
  const end = next()?.location
  return end ? { contentEnd: end.startOffset, elementEnd: end.endOffset } : unfinished
}
