// Finds the real tags of an HTML text the way a browser does: what merely looks like a tag inside a comment, a
// script or a style is not one. Everything that reads or rewrites HTML goes through here, in one pass however hostile
// the text is.
import { Token, Tokenizer, TokenizerMode } from 'parse5'
import { ForeignContent } from './foreign-content.ts'

export interface HtmlTag {
  kind: 'start' | 'end'
  /** Lower case. */
  name: string
  /** The text between the name and the closing ">". */
  attributes: string
  /** The value as a browser reads it, '' for a bare attribute, null for an absent one. */
  attribute(name: string): string | null
  start: number
  end: number
  /** Where the raw text of a script, style or the like ends, and then the element itself; else both are `end`. */
  contentEnd: number
  elementEnd: number
}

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

export function* scanTags(html: string): Generator<HtmlTag> {
  const foreign = new ForeignContent()
  for (let from = 0; from < html.length; ) {
    const next = tagReader(html, from)
    from = html.length
    for (let token = next(); token; token = next(foreign.isOpen)) {
      const isStart = token.type === Token.TokenType.START_TAG
      if (!isStart) foreign.leave(token)
      const isRawText = isStart && foreign.enter(token) && RAW_TEXT.has(token.tagName)
      const tag = tagOf(html, token, isRawText)
      yield tag
      if (!isRawText) continue
      from = tag.elementEnd
      break
    }
  }
}

/** Copies the document; a text given for a tag takes the place of the tag, with its raw text content. */
export function replaceTags(html: string, replacement: (tag: HtmlTag) => string | undefined): string {
  let copied = 0
  let result = ''
  for (const tag of scanTags(html)) {
    const text = replacement(tag)
    if (text === undefined) continue
    result += html.slice(copied, tag.start) + text
    copied = tag.elementEnd
  }
  return result + html.slice(copied)
}

/** Puts markup first in the head; a document without one gets one, a fragment becomes a document's body. */
export function insertFirstInHead(html: string, markup: string): string {
  let root: HtmlTag | undefined
  for (const tag of scanTags(html)) {
    if (tag.kind === 'end') continue
    if (tag.name === 'head') return insertAt(html, tag.end, `\n${markup}`)
    if (tag.name === 'html') root ??= tag
  }
  if (root) return insertAt(html, root.end, `\n<head>\n${markup}\n</head>`)
  const body = html.replace(/^\s*<!doctype[^>]*>\s*/i, '')
  return `<!doctype html>\n<html lang="en">\n<head>\n${markup}\n</head>\n<body>\n${body}\n</body>\n</html>`
}

export const insertAt = (text: string, at: number, inserted: string) =>
  text.slice(0, at) + inserted + text.slice(at)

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

function tagOf(
  html: string,
  { type, tagName: name, attrs, location }: Token.TagToken,
  isRawText: boolean,
): HtmlTag {
  const { startOffset: start, endOffset: end } = location!
  const kind = type === Token.TokenType.END_TAG ? 'end' : 'start'
  return {
    kind,
    name,
    attributes: html.slice(start + name.length + (kind === 'end' ? 2 : 1), end - 1),
    attribute: wanted => attrs.find(attribute => attribute.name === wanted)?.value ?? null,
    start,
    end,
    ...(isRawText ? endOfRawText(html, name, end) : { contentEnd: end, elementEnd: end }),
  }
}

/** Most scripts are long and hold no comment, so that their first end tag is the real one. */
function endOfRawText(html: string, name: string, from: number): Pick<HtmlTag, 'contentEnd' | 'elementEnd'> {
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
