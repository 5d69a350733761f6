// Screens are written for a document of their own. On a shared page each lives in a shadow root, and its styles are
// rewritten here so that "the page" means its own host.
const DOCUMENT_RULE = /@(?:font-face|property\s+--[\w-]+)\s*\{[^}]*\}/g
const SELECTOR_START = String.raw`(^|[\s,>+~]|:(?:is|where)\()`
const CONDITION = String.raw`(?:\[[^\]]*\]|:not\([^)]*\)|\.[\w-]+)`
/** The page in a certain state, such as its dark theme. */
const PAGE_WHEN = new RegExp(
  String.raw`${SELECTOR_START}(?:(?::root|html)(${CONDITION}+)|(\[data-theme=[^\]]*\]))`,
  'g',
)
const PAGE = new RegExp(String.raw`${SELECTOR_START}(?::root|html)(?![\w-])`, 'g')
const BODY = new RegExp(String.raw`${SELECTOR_START}body(?![\w-])`, 'g')
const VIEWPORT_UNIT = /(?<!\d)(\d+(?:\.\d+)?|\.\d+)d?[sl]?v(h|w|min|max)\b/g

const toContainerUnits = (css: string) => css.replace(VIEWPORT_UNIT, '$1cq$2')

const hoisted = new Set<string>()

/** Fonts and typed properties declared inside a shadow root have no effect, so the document declares them, once. */
function hoistFonts(css: string): string {
  return css.replace(DOCUMENT_RULE, rule => {
    if (!hoisted.has(rule)) {
      hoisted.add(rule)
      let fonts = document.querySelector('style[data-quorvane-fonts]')
      if (!fonts) {
        fonts = document.createElement('style')
        fonts.setAttribute('data-quorvane-fonts', '')
        document.head.append(fonts)
      }
      fonts.append(rule)
    }
    return ''
  })
}

const scopeSelector = (selector: string) =>
  selector.replace(PAGE_WHEN, '$1:host($2$3)').replace(PAGE, '$1:host').replace(BODY, '$1.quorvane-screen')

/** Everything before a "{" selects; a grid area may well be called "body", and a class "h-100vh". */
const scope = (css: string) =>
  hoistFonts(css).replace(
    /([^{};]+)([{};]|$)/g,
    (_, text: string, end: string) =>
      (end === '{' && !/^\s*@/.test(text) ? scopeSelector(text) : toContainerUnits(text)) + end,
  )

function scopeStyleAttribute(element: Element): void {
  const style = element.getAttribute('style')
  const scoped = style && toContainerUnits(style)
  if (scoped !== style) element.setAttribute('style', scoped!)
}

function scopeElement(element: Element) {
  if (!(element instanceof HTMLStyleElement)) return scopeStyleAttribute(element)
  element.dataset.quorvaneScoped = '1'
  const css = element.textContent ?? ''
  const scoped = scope(css)
  if (scoped !== css) element.textContent = scoped
}

function scopeTree(node: Node): void {
  if (!(node instanceof Element)) return
  scopeElement(node)
  node.querySelectorAll('style, [style]').forEach(scopeElement)
}

function watch(root: ShadowRoot): void {
  new MutationObserver(changes => {
    for (const { type, target, addedNodes } of changes) {
      if (type === 'attributes') scopeStyleAttribute(target as Element)
      addedNodes.forEach(scopeTree)
      // A style element may get a new text whenever its screen is drawn again.
      const style = target instanceof Text ? target.parentElement : target
      if (style instanceof HTMLStyleElement) scopeElement(style)
    }
  }).observe(root, {
    subtree: true,
    childList: true,
    characterData: true,
    attributes: true,
    attributeFilter: ['style'],
  })
}

export const scopeOperations = { scope, hoistFonts, scopeStyleAttribute, watch }
Object.assign(window, { __quorvaneScope: scopeOperations })
