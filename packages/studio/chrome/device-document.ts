// Writes the chrome of a device into one screen's document, as an overlay that the screen never feels.

import {
  BROWSER_CHROME_FUNCTION,
  DEVICE_GROUND_FUNCTION,
  PHONE_CHROME_FUNCTION,
} from '../built-scripts/page-scripts.ts'
import { scriptLiteral } from '../html/escape.ts'
import { type HtmlTag, insertAt, replaceTags, scanTags } from '../html/tags.ts'
import { type DeviceChrome, deviceChromeMetrics } from './device-chrome.ts'
import { roundedClip } from './measures.ts'

const MARKER = 'data-quorvane-device'
const LARGEST_VIEWPORT = 32768

interface Viewport {
  width: number
  height: number
}

/**
 * Both the style and the script carry the marker, so matching tag name and marker together takes
 * out what an earlier call wrote and leaves the page's own styles and scripts in place.
 */
const withoutChrome = (tag: HtmlTag) =>
  tag.kind === 'start' && ['style', 'script'].includes(tag.name) && tag.attribute(MARKER) !== null
    ? ''
    : undefined

/** The document without chrome written earlier, and the places of its last head and body end tags (-1: none). */
export function scanDocument(document: string) {
  // Earlier chrome goes before the scan, because the places found below are used on the returned
  // text. Places counted in the longer text would be wrong in the shorter one.
  const plain = document.includes(MARKER) ? replaceTags(document, withoutChrome) : document
  let headEnd = -1
  let bodyEnd = -1
  for (const tag of scanTags(plain)) {
    if (tag.kind === 'start') continue
    if (tag.name === 'head') headEnd = tag.start
    if (tag.name === 'body') bodyEnd = tag.start
  }
  return { document: plain, headEnd, bodyEnd }
}

export function presentDeviceDocument(
  document: string,
  device: unknown,
  viewport: Viewport,
  title = '',
): string {
  const chrome = deviceChromeMetrics(device, viewport, title)
  const scanned = scanDocument(document)
  // A device without chrome still gets its document back with earlier chrome taken out, and its
  // viewport is not checked here.
  if (!chrome) return scanned.document
  // The comparison is negated so that NaN fails too: 0, -1, NaN, Infinity and 32769 throw, while
  // 32768 passes.
  if ([viewport.width, viewport.height].some(size => !(size > 0 && size <= LARGEST_VIEWPORT)))
    throw new Error('Device viewport dimensions must be positive finite pixels')

  const style = `<style ${MARKER}="style">${chromeStyle(chrome, viewport)}</style>`
  const script = `<script ${MARKER}="script">${chromeScript(chrome, title)}</script>`
  const { headEnd, bodyEnd } = scanned
  const bodyPlace = bodyEnd < 0 ? scanned.document.length : bodyEnd
  // Without a head end tag, or with one that stands after the body's end, style and script go in
  // together at the body place.
  if (headEnd < 0 || headEnd > bodyPlace) return insertAt(scanned.document, bodyPlace, style + script)
  // The later place is filled first. With the head ending at 100 and the body at 500, a script put
  // in at 500 leaves 100 right, whereas the style put in first would shift 500.
  return insertAt(insertAt(scanned.document, bodyPlace, script), headEnd, style)
}

export const safeAreaProperties = ({ top, bottom, radius }: DeviceChrome) =>
  `--studio-safe-top:${top}px;--studio-safe-bottom:${bottom}px;--studio-device-radius:${radius}px`

/**
 * The attribute selector is more specific than plain html, so it lifts the clip while the
 * attribute is set. In the overlay rule `all` stands first, since it would reset the two
 * properties if it followed them.
 */
const chromeStyle = (chrome: DeviceChrome, { width, height }: Viewport) =>
  `:root{${safeAreaProperties(chrome)}}` +
  `html{clip-path:${roundedClip(width, height, chrome.radius)}}` +
  'html[data-quorvane-scrolled]{clip-path:none}' +
  'html[data-quorvane-ground]{background:Canvas}' +
  '[data-quorvane-device-overlay]{all:initial!important;pointer-events:none!important;display:contents!important}'

function chromeScript(chrome: DeviceChrome, title: string): string {
  // This is source text, not a call made here. It names `shadow`, which the script below declares,
  // so it has to stand after that declaration.
  const draw =
    chrome.platform === 'browser'
      ? `(${BROWSER_CHROME_FUNCTION})(shadow,${scriptLiteral(title)},${scriptLiteral(chrome.appearance)},"fixed")`
      : `(${PHONE_CHROME_FUNCTION})(shadow,${scriptLiteral(chrome)})`
  // Overlays from an earlier run are removed first, so running the script again leaves one. The
  // shadow root keeps the page's selectors away from the drawn marks.
  return `(()=>{
document.querySelectorAll("[data-quorvane-device-overlay]").forEach(old=>old.remove());
const overlay=document.createElement("studio-device-chrome");
overlay.setAttribute("data-quorvane-device-overlay",${scriptLiteral(chrome.platform)});
overlay.setAttribute("aria-hidden","true");
const shadow=overlay.attachShadow({mode:"open"});
document.documentElement.append(overlay);
${draw};
(${DEVICE_GROUND_FUNCTION})()
})()`
}
