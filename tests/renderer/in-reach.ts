// What a founder can't get at, in words: cut off at a side, or covered by something else.
import type { Locator } from 'playwright-core'

/** Words that can't be read whole, and buttons and links that can't be pressed, wherever one scrolls to. */
export const outOfReach = (part: Locator) =>
  part.evaluate(root => {
    /** Letters reach a little out of their lines. */
    const SLACK = 2
    // These helpers stand inside the callback because it runs in the browser, where nothing of
    // this module exists. With a frame from 0 to 100, a box ending at 102 still fits, and one
    // ending at 103 is beside it.
    const sides = (outer: DOMRect, inner: DOMRect) => ({
      beside: inner.left < outer.left - SLACK || inner.right > outer.right + SLACK,
      beneath: inner.top < outer.top - SLACK || inner.bottom > outer.bottom + SLACK,
    })
    /** "cut" for good, or "away" until one scrolls there. */
    function reachOf(element: Element, box: DOMRect) {
      let reach: 'seen' | 'away' | 'cut' = 'seen'
      let place = box
      // Goes up through every ancestor, since any of them may cut off what the nearer ones let
      // through.
      for (let at: Element | null = element; at; at = at.parentElement) {
        const { overflowX, overflowY, position } = getComputedStyle(at)
        if (overflowX !== 'visible') {
          const frame = at.getBoundingClientRect()
          const { beside, beneath } = sides(frame, place)
          if ((beside && overflowX !== 'auto') || (beneath && !/auto|scroll/.test(overflowY))) return 'cut'
          // A page scrolls only downwards.
          if (beside && at.matches('main, main *:has(h1)')) return 'cut'
          if (beside || beneath) {
            reach = 'away'
            // Scrolling can bring the box into this frame, so from here on the outer frames are
            // asked about the frame, not the box.
            place = frame
          }
        }
        // A fixed element is placed by the window, so the frames of its ancestors don't normally
        // cut it.
        if (position === 'fixed') break
      }
      return reach
    }
    const isCovered = (element: Element, { x, y, width, height }: DOMRect) => {
      // Only the middle of the box is tested. A point outside the window gives null, which counts
      // as covered.
      const top = document.elementFromPoint(x + width / 2, y + height / 2)
      return !top || !(element.contains(top) || top.contains(element))
    }
    const isShown = (element: Element) =>
      element.checkVisibility({ visibilityProperty: true, opacityProperty: true }) &&
      !element.closest('.only-read-aloud, [aria-hidden=true]')
    const range = document.createRange()
    const boxesOf = (node: Node, index: number, word: string) => {
      range.setStart(node, index)
      range.setEnd(node, index + word.length)
      // A word broken over two lines has two boxes, and both are judged.
      return [...range.getClientRects()].filter(({ width, height }) => width > 0 && height > 0)
    }

    const found: string[] = []
    const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
    for (let node = texts.nextNode(); node; node = texts.nextNode()) {
      const element = node.parentElement!
      const words = [...node.textContent!.matchAll(/\S+/g)]
      if (!words.length || !isShown(element)) continue
      // Boxes are measured against the window, so the scrolling must be finished first; a smooth
      // one would still be moving.
      element.scrollIntoView({ block: 'center', behavior: 'instant' })
      const places = words.map(({ index, 0: word }) => ({ word, boxes: boxesOf(node, index, word) }))
      const cut = places.filter(({ boxes }) => boxes.some(box => reachOf(element, box) === 'cut'))
      // Words that are merely scrolled away are left out, as something else naturally lies at
      // their place.
      const covered = places.filter(({ boxes }) =>
        boxes.some(box => reachOf(element, box) === 'seen' && isCovered(element, box)),
      )
      if (cut.length) found.push(`cut: ${cut.map(({ word }) => word).join(' ')}`)
      else if (covered.length) found.push(`covered: ${covered.map(({ word }) => word).join(' ')}`)
    }
    for (const control of root.querySelectorAll('button, a[href], summary, input, textarea')) {
      if (!isShown(control)) continue
      control.scrollIntoView({ block: 'center', behavior: 'instant' })
      const [place] = control.getClientRects()
      // A control without a box or width is passed over. For the others, the first box decides.
      if (place?.width && (reachOf(control, place) === 'cut' || isCovered(control, place)))
        found.push(`not pressed: ${control.textContent || control.ariaLabel}`)
    }
    return found
  })
