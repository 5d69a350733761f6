// Finds the real tags of an HTML text the way a browser does: what merely looks like a tag inside a comment, a
// script or a style is not one. Everything that rewrites studio documents goes through here.

export interface HtmlTag {
  kind: 'start' | 'end'
  /** Lower case. */
  name: string
  /** The text between the name and the closing ">". */
  attributes: string
  start: number
  end: number
  /** Where the element ends when its content is raw text (script, style and the like), else `end`. */
  elementEnd: number
}

const RAW_TEXT = new Set(['script', 'style', 'textarea', 'title', 'iframe', 'xmp', 'noembed', 'noframes'])
const TAG_NAME = /<(\/?)([a-z][^\s/>]*)/iy
const COMMENT_END = /--!?>/g

export function* scanTags(html: string): Generator<HtmlTag> {
  let at = html.indexOf('<')
  while (at >= 0) {
    TAG_NAME.lastIndex = at
    const opening = TAG_NAME.exec(html)
    if (!opening) {
      at = html.indexOf('<', afterNonTag(html, at))
      continue
    }
    const name = opening[2]!.toLowerCase()
    const attributesStart = at + opening[0].length
    const close = closingBracket(html, attributesStart)
    const end = Math.min(close + 1, html.length)
    const kind = opening[1] ? 'end' : 'start'
    const elementEnd = kind === 'start' && RAW_TEXT.has(name) ? afterRawText(html, name, end) : end
    yield { kind, name, attributes: html.slice(attributesStart, close), start: at, end, elementEnd }
    at = html.indexOf('<', elementEnd)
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

function afterNonTag(html: string, at: number): number {
  if (html.startsWith('<!--', at)) {
    // "<!-->" and "<!--->" are whole comments.
    const short = /^<!---?>/.exec(html.slice(at, at + 6))
    if (short) return at + short[0].length
    COMMENT_END.lastIndex = at + 4
    return COMMENT_END.exec(html) ? COMMENT_END.lastIndex : html.length
  }
  if (!/^<[!?/]/.test(html.slice(at, at + 2))) return at + 1
  const close = html.indexOf('>', at)
  return close < 0 ? html.length : close + 1
}

/** The ">" that ends a tag: one inside a quoted value does not. */
function closingBracket(html: string, from: number): number {
  let named = false
  for (let at = from; at < html.length; at++) {
    const character = html[at]!
    if (character === '>') return at
    if (character === '/') named = false
    else if (character !== '=' || !named) named ||= !/\s/.test(character)
    else {
      named = false
      at++
      while (/\s/.test(html[at] ?? '')) at++
      const quote = html[at]
      if (quote === '"' || quote === "'") {
        at = html.indexOf(quote, at + 1)
        if (at < 0) return html.length
      } else {
        while (at < html.length && !/[\s>]/.test(html[at]!)) at++
        at--
      }
    }
  }
  return html.length
}

function afterRawText(html: string, name: string, from: number): number {
  const endTag = new RegExp(`</${name}(?=[\\s/>])`, 'gi')
  endTag.lastIndex = from
  return endTag.exec(html) ? Math.min(closingBracket(html, endTag.lastIndex) + 1, html.length) : html.length
}
