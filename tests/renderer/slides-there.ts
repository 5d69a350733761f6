import type { Locator } from 'playwright-core'

/** The finger is on its way to this button already, and meets whatever comes there next. */
export async function pressWhatSlidesThere(button: Locator) {
  await button.hover()
  await button.evaluate(meant => {
    const { x, y, width, height } = meant.getBoundingClientRect()
    const [clientX, clientY] = [x + width / 2, y + height / 2]
    new MutationObserver((_, observer) => {
      const met = document.elementFromPoint(clientX, clientY)!.closest('button')
      if (!met || met === meant) return
      observer.disconnect()
      met.dispatchEvent(new MouseEvent('click', { detail: 1, bubbles: true, cancelable: true }))
    }).observe(document.body, { subtree: true, childList: true })
  })
}
