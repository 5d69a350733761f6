// An HTML screen is not compiled: it loses its own policy and base, and gets the studio's head and a support layer.

import { HTML_SCREEN_SCRIPT } from '../built-scripts/page-scripts.ts'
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

/** Imports put pages at the top of the tree. One whose scripts ran as they were looks as it did without a reset. */
const isFinishedPage = (sourcePath: string, html: string) =>
  !sourcePath.includes('/') && !html.includes('data-quorvane-imported=')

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
  for (const tag of scanTags(html)) {
    if (tag.name === 'head' && tag.kind === 'end') return insertAt(html, tag.start, `${layer}\n`)
  }
  return insertFirstInHead(html, layer)
}

const isNamed = (tag: HtmlTag, name: string, value: string) =>
  tag.attribute(name)?.trim().toLowerCase() === value
