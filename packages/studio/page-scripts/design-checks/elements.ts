// What the design checks ask of one element.
import { type Color, compositeOver, parseCssColor } from '../../checks/color.ts'
import { renderedText } from '../rendered-text.ts'

const styles = new WeakMap<Element, CSSStyleDeclaration>()
export function styleOf(element: Element): CSSStyleDeclaration {
  const style = styles.get(element) ?? getComputedStyle(element)
  styles.set(element, style)
  return style
}

export const boxOf = (element: Element) => element.getBoundingClientRect()

function* withAncestors(element: Element | null): Generator<Element> {
  for (let at = element; at; at = at.parentElement) yield at
}

export function isVisible(element: Element): boolean {
  const { display, visibility, opacity } = styleOf(element)
  if (display === 'none' || visibility === 'hidden' || Number.parseFloat(opacity) <= 0.05) return false
  const box = boxOf(element)
  return box.width > 0 && box.height > 0 && box.bottom > 0 && box.right > 0
}

const INTERACTIVE = `a[href], button, input:not([type="hidden"]), select, textarea, [tabindex]:not([tabindex="-1"]), ${[
  'button',
  'link',
  'tab',
  'checkbox',
  'radio',
  'switch',
  'menuitem',
]
  .map(role => `[role="${role}"]`)
  .join(', ')}`

export const isInteractive = (element: Element): boolean =>
  element.matches(INTERACTIVE) &&
  !(element as HTMLButtonElement).disabled &&
  element.getAttribute('aria-disabled') !== 'true'

export const backgroundOf = (element: Element): Color | null =>
  parseCssColor(styleOf(element).backgroundColor || 'transparent')

function hasVisibleBox(element: Element): boolean {
  const { borderTopWidth, borderBottomWidth } = styleOf(element)
  const border = Number.parseFloat(borderTopWidth) > 0 || Number.parseFloat(borderBottomWidth) > 0
  return border || (backgroundOf(element)?.a ?? 0) > 0
}

function encloses(outer: DOMRect, inner: DOMRect): boolean {
  return (
    outer.left <= inner.left + 1 &&
    outer.top <= inner.top + 1 &&
    outer.right >= inner.right - 1 &&
    outer.bottom >= inner.bottom - 1
  )
}

/** A field is as large as the frame drawn around it. */
export function targetBoxOf(element: Element): DOMRect {
  const own = boxOf(element)
  if (!element.matches('input, textarea, select')) return own
  const wrapper = [...withAncestors(element.parentElement)]
    .slice(0, 3)
    .find(ancestor => hasVisibleBox(ancestor) && encloses(boxOf(ancestor), own))
  return wrapper ? boxOf(wrapper) : own
}

export const isClippedWithin = (element: Element, viewportWidth: number): boolean =>
  [...withAncestors(element.parentElement)].some(
    ancestor =>
      /^(?:auto|scroll|hidden|clip)$/.test(styleOf(ancestor).overflowX) &&
      boxOf(ancestor).right <= viewportWidth + 1,
  )

export const hasDirectText = (element: Element): boolean =>
  [...element.childNodes].some(node => node.nodeType === Node.TEXT_NODE && /\S/.test(node.nodeValue ?? ''))

/** Null when a picture, a gradient or an unreadable colour lies behind the element. */
export function backgroundBehind(element: Element): Color | null {
  let behind: Color = { r: 0, g: 0, b: 0, a: 0 }
  for (const layer of withAncestors(element)) {
    const background = backgroundOf(layer)
    if (!background || styleOf(layer).backgroundImage !== 'none') return null
    if (background.a > 0) behind = compositeOver(behind, background)
    if (behind.a >= 0.999) return behind
  }
  return compositeOver(behind, groundColor())
}

let ground: Color | undefined

/** What the browser paints behind a page without a background: white, or nearly black in a dark one. */
function groundColor(): Color {
  if (ground) return ground
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(':root{outline-color:Canvas!important}')
  document.adoptedStyleSheets = [...document.adoptedStyleSheets, sheet]
  ground = parseCssColor(getComputedStyle(document.documentElement).outlineColor) ?? {
    r: 255,
    g: 255,
    b: 255,
    a: 1,
  }
  document.adoptedStyleSheets = document.adoptedStyleSheets.filter(other => other !== sheet)
  return ground
}

/** The nearest opaque card, panel or page that the element stands on. */
export const surfaceOf = (element: Element): Element | undefined =>
  [...withAncestors(element)].find(ancestor => (backgroundOf(ancestor)?.a ?? 0) >= 0.9)

export function describe(element: Element): string {
  const classes =
    typeof element.className === 'string' ? element.className.trim().split(/\s+/).slice(0, 3) : []
  return [
    element.tagName.toLowerCase(),
    element.id && `#${element.id}`,
    ...classes.filter(Boolean).map(name => `.${name}`),
  ].join('')
}

export function textOf(element: Element): string {
  const texts = [
    element.getAttribute('aria-label'),
    renderedText(element),
    element.getAttribute('placeholder'),
  ]
  const plain = texts.map(text => (text ?? '').replace(/\s+/g, ' ').trim())
  return (plain.find(Boolean) ?? '').slice(0, 80)
}
