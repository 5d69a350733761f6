// Everything that reads or rewrites HTML goes through here, in one pass however hostile the text is.
import { type HtmlTag, scanTags } from './tag-reader.ts'

export { type HtmlTag, scanTags }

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
