import { zipEntry } from './zip-entry.ts'

const NAMED = { quot: '"', apos: "'", lt: '<', gt: '>', amp: '&' }

const character = (code: number): string => (code <= 0x10ffff ? String.fromCodePoint(code) : '\ufffd')

export const decodeXmlEntities = (text: string): string =>
  text.replace(/&(?:#x([0-9a-f]+)|#(\d+)|(quot|apos|lt|gt|amp));/gi, (whole, hex, decimal, name) => {
    if (hex) return character(Number.parseInt(hex, 16))
    if (decimal) return character(Number.parseInt(decimal, 10))
    return NAMED[name as keyof typeof NAMED] ?? whole
  })

/** The plain text of a Word document; nothing when there is none to be read. */
export function docxToText(document: Buffer, maxBytes: number): string | undefined {
  const xml = zipEntry(document, 'word/document.xml', maxBytes)?.toString('utf8')
  if (!xml) return undefined
  // `w:tab` with attributes is a tab stop of the paragraph, not a tab in its text.
  const marked = xml
    .replace(/<w:tab\s*\/>/g, '\t')
    .replace(/<w:br(?:\s[^<>]*)?\/>|<\/w:p>/g, '\n')
    .replace(/<[^<>]*>/g, '')
  const text = decodeXmlEntities(marked)
    .split('\n')
    .map(line => line.trimEnd())
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
  return text || undefined
}
