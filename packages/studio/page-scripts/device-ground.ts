// The rounded clip of a device makes the root a picture of its own, into which the browser paints no ground. Where the
// screen has none either, a blurred backdrop would be half transparent and show the sharp text behind it.

const MARK = 'data-quorvane-ground'
/** The clip is as large as the device and moves with the page: scrolled away, it would hide what comes into view. */
const SCROLLED = 'data-quorvane-scrolled'

const isBare = (element: Element | null) => {
  if (!element) return true
  const { backgroundColor, backgroundImage } = getComputedStyle(element)
  return backgroundColor === 'rgba(0, 0, 0, 0)' && backgroundImage === 'none'
}

export function keepGround(): void {
  const root = document.documentElement
  const look = () => {
    root.removeAttribute(MARK)
    root.toggleAttribute(MARK, isBare(root) && isBare(document.body))
  }
  look()
  addEventListener('load', look)
  addEventListener('scroll', () => root.toggleAttribute(SCROLLED, scrollX !== 0 || scrollY !== 0))
  // Screens set the background of their page when they are drawn, or switched to another mode.
  const changes = new MutationObserver(look)
  const attributeFilter = ['style', 'class', 'data-theme']
  for (const element of [root, document.body]) if (element) changes.observe(element, { attributeFilter })
  changes.observe(document.head, { childList: true, subtree: true, characterData: true })
}
