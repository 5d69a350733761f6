// Exports link their fonts from a hosted service. The studio has no network, so one stylesheet holds them instead.
import { posix } from 'node:path'
import { replaceTags } from '../html/tags.ts'

export const FONTS_FILE = '_imported/fonts.css'
const FONTS_LINK = `<link rel="stylesheet" href="${FONTS_FILE}"/>`
const STYLESHEET_HOST = 'https://fonts.googleapis.com'
const FILE_HOST = 'https://fonts.gstatic.com'

const MIB = 1024 * 1024
export const MAX_FONT_CSS_BYTES = MIB
export const MAX_FONT_FILE_BYTES = 8 * MIB
const MAX_FONTS_FILE_BYTES = 8 * MIB
const FONT_MIME: Record<string, string> = {
  '.woff2': 'font/woff2',
  '.woff': 'font/woff',
  '.ttf': 'font/ttf',
  '.otf': 'font/otf',
}

/** Either operation fails when the address can't be read. */
export interface FontFetcher {
  text(url: string): Promise<string>
  binary(url: string): Promise<{ bytes: Uint8Array; contentType?: string }>
}

export function extractGoogleFontLinks(html: string): { html: string; cssUrls: string[] } {
  const cssUrls: string[] = []
  const rewritten = replaceTags(html, tag => {
    const address = tag.kind === 'start' && tag.name === 'link' ? tag.attribute('href') : null
    if (address === null) return undefined
    if (address.toLowerCase().startsWith(`${STYLESHEET_HOST}/css`)) {
      cssUrls.push(address)
      return cssUrls.length === 1 ? FONTS_LINK : ''
    }
    const isConnectionHint = [STYLESHEET_HOST, FILE_HOST].includes(address.replace(/\/$/, ''))
    return isConnectionHint ? '' : undefined
  })
  return { html: rewritten, cssUrls }
}

const SUBSET_LABEL = /\/\*\s*([\w-]+)\s*\*\//
const BEFORE_SUBSET = /(?=\/\*\s*[\w-]+\s*\*\/)/
const BEFORE_FACE = /(?=\/\*\s*[\w-]+\s*\*\/|@font-face)/
const FONT_ADDRESS = /url\(\s*(["']?)(https?:[^"'()\s]+)\1\s*\)/gi

const latinOnly = (css: string): string =>
  css
    .split(BEFORE_SUBSET)
    .filter(piece => ['latin', 'latin-ext', undefined].includes(SUBSET_LABEL.exec(piece)?.[1]))
    .join('')

const faceSignature = (face: string): string =>
  ['font-family', 'font-style', 'font-weight', 'unicode-range']
    .map(name => new RegExp(`${name}\\s*:([^;}]*)`).exec(face)?.[1]?.trim() ?? '')
    .join('|')

/** Each face once, whatever page asked for it; never fails. */
export async function buildImportedFontsCss(
  cssUrls: readonly string[],
  fetcher: FontFetcher,
): Promise<{ css: string; warnings: string[] }> {
  const seen = new Set<string>()
  const embedded = new Map<string, string>()
  const sheets: string[] = []
  const warnings: string[] = []
  let total = 0

  const embed = async (address: string): Promise<string> => {
    const known = embedded.get(address)
    if (known) return known
    const { bytes, contentType } = await fetcher.binary(address)
    if (bytes.length > MAX_FONT_FILE_BYTES) throw new Error('font file too large')
    const data = `data:${mediaType(address, contentType)};base64,${Buffer.from(bytes).toString('base64')}`
    embedded.set(address, data)
    return data
  }
  const withEmbeddedFonts = async (url: string): Promise<string> => {
    const css = await fetcher.text(url)
    if (Buffer.byteLength(css) > MAX_FONT_CSS_BYTES) throw new Error('font stylesheet too large')
    const kept = latinOnly(css)
      .split(BEFORE_FACE)
      .filter(piece => !piece.includes('@font-face') || seen.size < seen.add(faceSignature(piece)).size)
      .join('')
    for (const [, , address] of kept.matchAll(FONT_ADDRESS)) await embed(address!)
    return kept.replace(FONT_ADDRESS, (_, quote, address) => `url(${quote}${embedded.get(address)}${quote})`)
  }

  for (const url of new Set(cssUrls)) {
    const label = url.slice(0, 80)
    try {
      const css = await withEmbeddedFonts(url)
      total += Buffer.byteLength(css)
      if (total > MAX_FONTS_FILE_BYTES) {
        warnings.push(`Imported fonts exceed 8MB — later families were dropped (${label}).`)
        break
      }
      sheets.push(css)
    } catch (error) {
      const reason = (error instanceof Error && error.message) || 'fetch failed'
      warnings.push(`Could not inline fonts (${label}): ${reason} — pages fall back to system fonts.`)
    }
  }
  return { css: sheets.join('\n'), warnings }
}

/** It becomes part of a stylesheet, so nothing but a media type passes. */
const mediaType = (address: string, contentType = ''): string =>
  /^[\w.+-]+\/[\w.+-]+/.exec(contentType)?.[0] ??
  FONT_MIME[posix.extname(new URL(address).pathname).toLowerCase()] ??
  'font/woff2'
