// Built documents hold author-controlled text, so their one marked base is found by reading the markup, never by
// search and replace: look-alikes in scripts, comments and attribute values stay as they are.
import { assertSetId } from '../../canvas-documents/document-policy.ts'
import { projectOrigin } from '../../canvas-documents/studio-address.ts'
import { isPlainPath } from '../store/contained-path.ts'

const MARKER = 'data-quorvane-workspace-base'
const RAW_TEXT_ELEMENTS = new Set([
  'iframe',
  'noembed',
  'noframes',
  'plaintext',
  'script',
  'style',
  'textarea',
  'title',
  'xmp',
])
const isHtmlSpace = (character: string | undefined) =>
  character !== undefined && ' \n\r\t\f'.includes(character)

/** The offset of the ">" that ends the tag whose name ends at `start`, or -1. */
export function tagEnd(document: string, start: number): number {
  for (let at = start; at < document.length; at++) {
    const character = document[at]!
    if (character === '>') return at
    if (character === '"' || character === "'") {
      at = document.indexOf(character, at + 1)
      if (at < 0) return -1
    }
  }
  return -1
}

export interface TagAttribute {
  /** Lower case. */
  name: string
  /** Offsets of the value in the document; null for an attribute without "=". */
  valueStart: number | null
  valueEnd: number | null
}

/** The attributes between a tag's name and its ">". */
export function attributesIn(document: string, start: number, end: number): TagAttribute[] {
  const attributes: TagAttribute[] = []
  let at = start
  const skip = (when: (character: string | undefined) => boolean) => {
    while (at < end && when(document[at])) at++
  }
  while (true) {
    skip(isHtmlSpace)
    if (at >= end || document[at] === '/') return attributes
    const nameStart = at
    skip(character => !isHtmlSpace(character) && !'=/>'.includes(character!))
    if (at === nameStart) {
      at++
      continue
    }
    const name = document.slice(nameStart, at).toLowerCase()
    skip(isHtmlSpace)
    if (at >= end || document[at] !== '=') {
      attributes.push({ name, valueStart: null, valueEnd: null })
      continue
    }
    at++
    skip(isHtmlSpace)
    const quote = at < end && (document[at] === '"' || document[at] === "'") ? document[at]! : undefined
    if (quote) {
      const valueStart = ++at
      const close = document.indexOf(quote, at)
      const valueEnd = close < 0 || close > end ? end : close
      attributes.push({ name, valueStart, valueEnd })
      at = valueEnd < end ? valueEnd + 1 : end
    } else {
      const valueStart = at
      skip(character => !isHtmlSpace(character) && character !== '>')
      attributes.push({ name, valueStart, valueEnd: at })
    }
  }
}

/** The offset of the closing tag of a raw-text element, or -1; `lowerDocument` keeps the document's offsets. */
export function rawTextClose(lowerDocument: string, name: string, start: number): number {
  if (name === 'plaintext') return -1
  const closing = `</${name}`
  for (let at = lowerDocument.indexOf(closing, start); at >= 0; at = lowerDocument.indexOf(closing, at + 1)) {
    const next = lowerDocument[at + closing.length]
    if (next === undefined || next === '/' || next === '>' || isHtmlSpace(next)) return at
  }
  return -1
}

const TAG = /<(\/?)([A-Za-z0-9:-]+)/y
const ONE_BASE = 'Projection document must contain exactly one marked workspace base'

/** Where the `href` values of the marked base elements stand, in document order; ends are exclusive. */
export function markedBaseLocations(document: string): { hrefStart: number; hrefEnd: number }[] {
  const locations: { hrefStart: number; hrefEnd: number }[] = []
  const lowerDocument = document.replace(/[A-Z]+/g, letters => letters.toLowerCase())
  let at = document.indexOf('<')
  while (at >= 0) {
    if (document.startsWith('<!--', at)) {
      const close = document.indexOf('-->', at + 4)
      if (close < 0) break
      at = document.indexOf('<', close + 3)
      continue
    }
    TAG.lastIndex = at
    const tag = TAG.exec(document)
    if (!tag) {
      at = document.indexOf('<', at + 1)
      continue
    }
    const nameEnd = TAG.lastIndex
    const end = tagEnd(document, nameEnd)
    if (end < 0) break
    let next = end + 1
    if (!tag[1]) {
      const name = tag[2]!.toLowerCase()
      if (name === 'base') {
        const href = markedHref(attributesIn(document, nameEnd, end))
        if (href) locations.push(href)
      }
      if (RAW_TEXT_ELEMENTS.has(name)) {
        next = rawTextClose(lowerDocument, name, next)
        if (next < 0) break
      }
    }
    at = document.indexOf('<', next)
  }
  return locations
}

function markedHref(attributes: TagAttribute[]) {
  if (!attributes.some(attribute => attribute.name === MARKER)) return undefined
  const [href, ...others] = attributes.filter(attribute => attribute.name === 'href')
  if (!href || others.length || href.valueStart === null || href.valueEnd === null) throw new Error(ONE_BASE)
  return { hrefStart: href.valueStart, hrefEnd: href.valueEnd }
}

export function validateProjectionSource(sourcePath: string): string {
  if (!isPlainPath(sourcePath)) throw new Error('Invalid workspace projection source')
  return sourcePath
}

/** The studio address of a source's folder, through which its relative assets resolve. */
export function protocolDirectory(setId: string, sourcePath: string): string {
  assertSetId(setId)
  const folders = validateProjectionSource(sourcePath).split('/').slice(0, -1)
  return `${projectOrigin(setId)}/${folders.map(folder => `${encodeURIComponent(folder)}/`).join('')}`
}

export function projectionDocumentForCanvas(document: string, setId: string, sourcePath: string): string {
  const [base, ...others] = markedBaseLocations(document)
  if (!base || others.length) throw new Error(ONE_BASE)
  const address = protocolDirectory(setId, sourcePath)
  return document.slice(0, base.hrefStart) + address + document.slice(base.hrefEnd)
}
