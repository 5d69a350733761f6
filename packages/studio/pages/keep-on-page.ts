// A screen is one document: links, forms and new windows lead nowhere, in the preview and on the canvas.

function targetOnPage(link: Element, address: string): Element | null {
  if (!/^#./.test(address)) return null
  const page = link.getRootNode() as Document | ShadowRoot
  const id = address.slice(1)
  try {
    return page.getElementById(id) ?? page.getElementById(decodeURIComponent(id))
  } catch {
    return null
  }
}

/** `silent` also keeps the page's own scripts from hearing of a press on a link that leads away. */
export function keepOnPage(silent = false): void {
  document.addEventListener(
    'click',
    event => {
      const pressed = event.composedPath().find(place => place instanceof Element)
      const link = pressed?.closest('a[href]')
      if (!link) return
      // Even "#part" would leave: addresses start from the document's base, not from the document.
      event.preventDefault()
      const target = targetOnPage(link, link.getAttribute('href')!)
      if (target) target.scrollIntoView()
      else if (silent) event.stopPropagation()
    },
    true,
  )
  document.addEventListener('submit', event => event.preventDefault(), true)
  window.open = () => null
}
