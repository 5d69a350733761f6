// The stored theme as every rendered document receives it: fonts inlined, both colour modes in one stylesheet.
import { escapeEmbedded, escapeHtml } from '../html/escape.ts'
import { type HtmlTag, insertAt, insertFirstInHead, replaceTags, scanTags } from '../html/tags.ts'
import { sha256 } from '../workspace/files/hashed.ts'
import type { EarlierSources } from './conformance/earlier-sources.ts'
import type { ThemeFontFace } from './font-face.ts'
import { FONT_MEDIA_TYPES } from './font-face.ts'
import type { ActiveTheme } from './metadata.ts'
import { darkMediaBlock, THEME_CONTRACT } from './questions.ts'

export interface ThemeRuntime {
  revision: string
  css: string
  variables: string[]
  classes: string[]
  /** The accepted design that a turn begins with, which isn't held to the theme. */
  earlier?: EarlierSources
}

type ReadAsset = (sha256: string, extension: string) => Uint8Array

/**
 * The font travels inside the rule as a data URL, so a rendered document needs no request for it.
 * JSON.stringify quotes the family, and a quote within the name doesn't end the string.
 */
export function fontRule(face: ThemeFontFace, readAsset: ReadAsset): string {
  const bytes = readAsset(face.assetSha256, face.extension)
  // An asset is asked for by its hash, so other bytes under that hash stop the whole compilation
  // instead of being embedded.
  if (sha256(bytes) !== face.assetSha256) throw new Error('Managed font asset hash mismatch')
  const data = `data:${FONT_MEDIA_TYPES[face.extension]};base64,${Buffer.from(bytes).toString('base64')}`
  return [
    '@font-face {',
    `  font-family: ${JSON.stringify(face.family)};`,
    `  src: url(${JSON.stringify(data)});`,
    `  font-weight: ${face.weight};`,
    `  font-style: ${face.style};`,
    '  font-display: swap;',
    '}',
  ].join('\n')
}

const sortKey = (face: ThemeFontFace) =>
  [face.family, face.weight, face.style, face.assetSha256, face.extension].join('\0')

/**
 * Joins font rules, theme and system dark block into one stylesheet. An asset that can't be read
 * or verified makes this throw, so there is no runtime with some fonts left out.
 */
export function compileThemeRuntime(active: ActiveTheme, readAsset: ReadAsset): ThemeRuntime {
  const collator = new Intl.Collator('en')
  // The fixed collation keeps the machine's language from changing the order. toSorted works on a
  // copy, since the stored order of the faces is part of the revision.
  const fonts = active.metadata.fontFaces.toSorted((a, b) => collator.compare(sortKey(a), sortKey(b)))
  return {
    revision: active.metadata.revision,
    css: [
      ...fonts.map(face => fontRule(face, readAsset)),
      active.css.trimEnd(),
      darkMediaBlock(active.css),
    ].join('\n\n'),
    variables: [...THEME_CONTRACT.variables],
    classes: [...THEME_CONTRACT.classes],
  }
}

const firstTag = (document: string, wanted: (tag: HtmlTag) => boolean): HtmlTag | undefined => {
  for (const tag of scanTags(document)) if (wanted(tag)) return tag
}

const THEME_MARK = 'data-quorvane-theme'
const withoutTheme = (tag: HtmlTag) =>
  tag.kind === 'start' && tag.name === 'style' && tag.attribute(THEME_MARK) !== null ? '' : undefined

export function injectWorkspaceTheme(
  document: string,
  theme: Pick<ThemeRuntime, 'revision' | 'css'>,
): string {
  // Theme values can't hold angle brackets, but a font family is free text and could spell the end
  // of the style element.
  const css = escapeEmbedded(theme.css, 'style')
  const style = `<style ${THEME_MARK} data-revision="${escapeHtml(theme.revision)}">${css}</style>`
  // The plain text search spares a document without the mark the pass over its tags.
  const bare = document.includes(THEME_MARK) ? replaceTags(document, withoutTheme) : document
  // At the end of the head the theme follows the styles already there, and so wins over them at
  // equal specificity.
  const headEnd = firstTag(bare, tag => tag.kind === 'end' && tag.name === 'head')
  if (headEnd) return insertAt(bare, headEnd.start, style)
  const html = firstTag(bare, tag => tag.kind === 'start' && tag.name === 'html')
  return insertAt(bare, html?.end ?? 0, `<head>${style}</head>`)
}

/**
 * Takes the attribute with its leading space, whether its value is quoted, bare or absent. The
 * lookahead leaves longer names such as data-theme-name alone, and the lookbehind lets a match
 * start only at the beginning of a run of spaces.
 */
const MODE_ATTRIBUTE = /(?<!\s)\s+data-theme(?:\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'>]+))?(?=\s|$)/gi

/** Most documents have no such declaration, and needn't be read to their end for it. */
const MENTIONS_SCHEME = /name\s*=\s*["']?color-scheme/i

export function applyColorMode(document: string, mode: 'light' | 'dark'): string {
  const html = firstTag(document, tag => tag.kind === 'start' && tag.name === 'html')
  // The old attribute has to go: of two with the same name an HTML parser keeps the first, so the
  // appended mode would be ignored.
  const attributes = `${html?.attributes.replace(MODE_ATTRIBUTE, '') ?? ''} data-theme="${mode}"`
  // Needed when there is no html tag: the new one must follow the doctype, because a doctype that
  // isn't first no longer counts and the browser falls back to quirks mode.
  const doctype = /^\s*<!doctype[^>]*>/i.exec(document)?.[0] ?? ''
  const marked = html
    ? `${document.slice(0, html.start)}<html${attributes}>${document.slice(html.end)}`
    : `${doctype}<html${attributes}>${document.slice(doctype.length)}</html>`
  const isDeclaration = (tag: HtmlTag) =>
    tag.name === 'meta' && tag.attribute('name')?.toLowerCase() === 'color-scheme'
  // The pattern may also match text in a script, so a real meta tag has to confirm it. A
  // document's own declaration is left as it is.
  const declared = MENTIONS_SCHEME.test(marked) && firstTag(marked, isDeclaration)
  return declared ? marked : insertFirstInHead(marked, '<meta name="color-scheme" content="light dark">')
}
