import { PAGE_BRIDGE_SCRIPT, PAGE_SCOPE_SCRIPT } from '../built-scripts/page-scripts.ts'
import { ADDRESS_MARK } from '../bundle/html-screen.ts'
import type { DeviceChrome } from '../chrome/device-chrome.ts'
import { safeAreaProperties } from '../chrome/device-document.ts'
import { escapeAttribute, escapeEmbedded, escapeHtml } from '../html/escape.ts'
import { PAGE_STYLE } from './page-style.ts'

export interface PageHost {
  id: string
  x: number
  y: number
  width: number
  height: number
  /** What "100vh" means to a screen that shares the page's document; its own height when absent. */
  windowHeight?: number
  chrome?: DeviceChrome
  /** The page's stylesheets that the screen imports, by number and in its own order. */
  styles?: number[]
  /** The finished document of a screen that needs one to itself. */
  embedded?: string
  /** It is shown light, whatever the page's mode is. */
  lightOnly?: boolean
  /** It has yet to be drawn, and the canvas says so. */
  unwritten?: boolean
  /** Why the screen could not be built; it then shows nothing else. */
  failure?: string
}

const attribute = (value: string) => escapeAttribute(value).replaceAll('<', '&lt;')

export function hostMarkup(host: PageHost): string {
  const { id, x, y, width, height, chrome, styles, embedded, lightOnly, failure, unwritten } = host
  const { windowHeight = height } = host
  const style = [
    `left:${x}px;top:${y}px;width:${width}px;height:${height}px`,
    `--tessaloom-preview-width:${width}px;--tessaloom-preview-height:${windowHeight}px`,
    ...(windowHeight < height ? [`--quorvane-beyond:${height - windowHeight}px`] : []),
    ...(chrome ? [safeAreaProperties(chrome)] : []),
    ...(chrome && embedded !== undefined ? [`border-radius:${chrome.radius}px`] : []),
  ].join(';')
  const sheets = styles?.length ? ` data-quorvane-styles="${styles.join(' ')}"` : ''
  const device =
    chrome && embedded === undefined ? ` data-quorvane-device="${attribute(JSON.stringify(chrome))}"` : ''
  const light = lightOnly ? ' data-quorvane-light' : ''
  if (failure !== undefined)
    return `<div data-quorvane-screen="${attribute(id)}" data-inert style="${style}"><p data-quorvane-error="${attribute(failure)}">${escapeHtml(failure)}</p></div>`
  const waiting = unwritten ? ' data-quorvane-unwritten' : ''
  // The page's bridge loads those that "srcdoc" would leave without an address.
  const content = embedded?.includes(ADDRESS_MARK) ? 'data-quorvane-document' : 'srcdoc'
  const frame =
    embedded === undefined
      ? ''
      : `<iframe sandbox="allow-scripts" referrerpolicy="no-referrer" ${content}="${attribute(embedded)}"></iframe>`
  return `<div data-quorvane-screen="${attribute(id)}" data-inert${light}${waiting}${device} style="${style}"${sheets}>${frame}</div>`
}

export interface PageParts {
  head: string
  /** One text for each stylesheet that the screens import. */
  styles: string[]
  javascript: string
  layout: { width: number; height: number }
  hosts: PageHost[]
}

/** The scripts run in this order: the style scope, the screens, and the bridge to the canvas. */
export const pageDocument = ({ head, styles, javascript, layout, hosts }: PageParts) =>
  [
    '<!doctype html>',
    '<html lang="en">',
    '<head>',
    head,
    `<style data-quorvane-page>${PAGE_STYLE}</style>`,
    // Never applied to the page: each screen adopts those that it imports.
    ...styles.map(
      css => `<style data-quorvane-bundle media="not all">${escapeEmbedded(css, 'style')}</style>`,
    ),
    '</head>',
    `<body style="width:${layout.width}px;height:${layout.height}px">`,
    ...hosts.map(hostMarkup),
    `<script data-quorvane-page-scope>${PAGE_SCOPE_SCRIPT}</script>`,
    `<script data-quorvane-bundle>${escapeEmbedded(javascript, 'script')}</script>`,
    `<script data-quorvane-page-bridge>${PAGE_BRIDGE_SCRIPT}</script>`,
    '</body>',
    '</html>',
    '',
  ].join('\n')
