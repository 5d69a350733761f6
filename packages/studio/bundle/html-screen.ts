// An HTML screen is not compiled: it loses its own policy and base, and gets the studio's head and a support layer.

import { HTML_SCREEN_SCRIPT } from '../built-scripts/page-scripts.ts'
import { escapeAttribute, scriptLiteral } from '../html/escape.ts'
import { type HtmlTag, insertAt, insertFirstInHead, replaceTags, scanTags } from '../html/tags.ts'
import { WorkspaceBundleError } from './bundle-error.ts'
import { previewHead } from './preview-head.ts'

const RESET = `*, *::before, *::after { box-sizing: border-box }
html, body { max-width: 100% }
`
const support = (reset: string) => `<style data-quorvane-html-screen>
:root { --tessaloom-preview-width: 100vw; --tessaloom-preview-height: 100vh }
${reset}</style>
<script data-quorvane-html-screen>${HTML_SCREEN_SCRIPT}</script>`

/** Imports put pages at the top of the tree. */
const isImportedPage = (sourcePath: string) => !sourcePath.includes('/')

/** One whose scripts ran as they were looks as it did without a reset. */
const isFinishedPage = (sourcePath: string, html: string) =>
  isImportedPage(sourcePath) && !html.includes('data-quorvane-imported=')

const HOST_FOLDER = 'quorvane-host-folder'
/** Says in a page for which folder of its host it was built, such as "app/". */
export const hostFolderTag = (folder: string) =>
  `<meta name="${HOST_FOLDER}" content="${escapeAttribute(folder)}">`

/** On the script that gives a page its address, and so in every document that needs to have one. */
export const ADDRESS_MARK = 'data-quorvane-address'

/** An application draws what its address names, and nothing at the address of a preview. */
function withOwnAddress(html: string, sourcePath: string): string {
  if (!isImportedPage(sourcePath)) return html
  const told = [...scanTags(html)].find(tag => tag.name === 'meta' && isNamed(tag, 'name', HOST_FOLDER))
  const page = sourcePath.replace(/^index\.html?$/i, '')
  const place = `${told?.attribute('content') ?? ''}${page}`
  const address = `/${place.split('/').map(encodeURIComponent).join('/')}`
  // A document without an address, as in a frame's "srcdoc", can't be given one.
  const script = `try { history.replaceState(null, '', ${scriptLiteral(address)}) } catch {}`
  return insertFirstInHead(html, `<script ${ADDRESS_MARK}>${script}</script>`)
}

const IN_PAGE_COMPILER =
  'uses <script type="text/babel">, which the preview does not run. Write the screen as a .tsx file.'

export function refuseInPageCompiler(sourcePath: string, html: string): void {
  for (const tag of scanTags(html)) {
    if (tag.kind === 'start' && tag.name === 'script' && isNamed(tag, 'type', 'text/babel'))
      throw new WorkspaceBundleError(`${sourcePath} ${IN_PAGE_COMPILER}`, [
        { file: sourcePath, line: 0, column: 0, message: IN_PAGE_COMPILER },
      ])
  }
}

export const withoutOwnPolicy = (html: string) =>
  replaceTags(html, tag =>
    tag.kind === 'start' && tag.name === 'meta' && isNamed(tag, 'http-equiv', 'content-security-policy')
      ? ''
      : undefined,
  )

export function normalizeHtmlDocument(html: string, baseHref: string): string {
  const ownHeadRemoved = replaceTags(withoutOwnPolicy(html), ({ kind, name }) =>
    kind === 'start' && name === 'base' ? '' : undefined,
  )
  return insertFirstInHead(ownHeadRemoved, previewHead(baseHref))
}

export function withHtmlScreenSupport(html: string, sourcePath: string): string {
  if (html.includes('data-quorvane-html-screen')) return html
  const layer = support(isFinishedPage(sourcePath, html) ? '' : RESET)
  const page = withOwnAddress(html, sourcePath)
  for (const tag of scanTags(page)) {
    if (tag.name === 'head' && tag.kind === 'end') return insertAt(page, tag.start, `${layer}\n`)
  }
  return insertFirstInHead(page, layer)
}

const isNamed = (tag: HtmlTag, name: string, value: string) =>
  tag.attribute(name)?.trim().toLowerCase() === value
