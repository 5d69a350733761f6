// On the canvas a long screen's frame is as high as its content, and a frame is its document's window: a first section
// of "100vh" would fill all of it. Lengths that speak of the window's height are told the screen's own instead.

const VH = 'var(--quorvane-vh, 1vh)'
const UNITS: Record<string, string> = { h: VH, min: `min(1vw, ${VH})`, max: `max(1vw, ${VH})` }
/** Addresses, texts and what was rewritten before are matched to be passed over. */
const LENGTH =
  /url\([^)]*\)|"[^"]*"|var\(--quorvane-vh, 1vh\)|(?<![\w.-])(-?(?:\d+\.?\d*|\.\d+))[dsl]?v(h|min|max)\b/g

function rewrite(style: CSSStyleDeclaration): void {
  for (const name of [...style]) {
    const value = style.getPropertyValue(name)
    const own = value.replace(LENGTH, (all, size, unit) => (unit ? `calc(${size} * ${UNITS[unit]})` : all))
    if (own !== value) style.setProperty(name, own, style.getPropertyPriority(name))
  }
}

function rewriteRules(rules: CSSRuleList): void {
  for (const rule of rules) {
    if ('style' in rule) rewrite(rule.style as CSSStyleDeclaration)
    if ('cssRules' in rule) rewriteRules(rule.cssRules as CSSRuleList)
    if (rule instanceof CSSImportRule && rule.styleSheet) rewriteSheet(rule.styleSheet)
  }
}

const rulesSeen = new WeakMap<CSSStyleSheet, number>()

function rewriteSheet(sheet: CSSStyleSheet): void {
  try {
    if (rulesSeen.get(sheet) === sheet.cssRules.length) return
    rulesSeen.set(sheet, sheet.cssRules.length)
    rewriteRules(sheet.cssRules)
  } catch {
    // A frame has no origin, so it may read a linked sheet only after loading it across origins.
    if (sheet.ownerNode instanceof HTMLLinkElement && !sheet.ownerNode.crossOrigin) askAgain(sheet.ownerNode)
  }
}

function askAgain(link: HTMLLinkElement): void {
  const { href } = link
  link.crossOrigin = 'anonymous'
  link.href = href
}

function rewriteDocument(): void {
  for (const sheet of document.styleSheets) rewriteSheet(sheet)
  for (const element of document.querySelectorAll<HTMLElement>('[style*="vh"], [style*="vm"]'))
    rewrite(element.style)
  // "height: 100%", handed down from the root, is the older way to say the same.
  const root = document.documentElement
  if (!root.style.maxHeight && String(root.computedStyleMap().get('height')) === '100%')
    root.style.maxHeight = `calc(100 * ${VH})`
}

new MutationObserver(rewriteDocument).observe(document, {
  subtree: true,
  childList: true,
  attributeFilter: ['style'],
})
document.addEventListener('load', rewriteDocument, true)
