import { useEffect } from 'react'

/** An element that holds the focus or surrounds it, with what stood beside it. */
interface Place {
  element: Element
  beside: (Element | null)[]
}

function placesFrom(held: Element): Place[] {
  const places: Place[] = []
  for (
    let element: Element | null = held;
    element && element !== document.body;
    element = element.parentElement
  )
    places.push({ element, beside: [element.nextElementSibling, element.previousElementSibling] })
  return places
}

/** A closing dialog gives the focus back by itself, and so do some screens. */
const OTHERS_FIRST_MS = 80

const ACTS = 'a, button, input, select, textarea, summary'

const isDrawn = (element: Element) => getComputedStyle(element).display !== 'none'

/** The neighbour of what went, or what both stood in. Never a control: the next Enter was not meant for it. */
function placeLeft(places: Place[]): Element | null {
  const pane = document.querySelector('main')
  // What held the last question may hide itself once it is empty.
  const around = places.findLastIndex(({ element }) => !element.isConnected || !isDrawn(element)) + 1
  if (around < 1 || around === places.length) return pane
  const { element } = places[around]!
  const left = places[around - 1]!.beside.find(
    one => one?.parentElement === element && !one.matches(ACTS) && isDrawn(one),
  )
  const place = left ?? element
  // Another workspace brings a whole new frame.
  return place.contains(pane) ? pane : place
}

function standOn(place: HTMLElement) {
  if (!place.hasAttribute('tabindex')) {
    place.tabIndex = -1
    // Nothing can be done to it: a ring would say that something can.
    place.style.outline = 'none'
    const leave = () => {
      place.removeAttribute('tabindex')
      place.style.outline = ''
    }
    place.addEventListener('blur', leave, { once: true })
  }
  place.focus({ preventScroll: true })
}

function comeBackTo(field: Element | undefined) {
  if (document.activeElement !== document.body || !(field instanceof HTMLElement)) return
  if (!field.matches(':disabled')) field.focus({ preventScroll: true })
}

/**
 * An answered question or a finished row takes the focus with it. Its neighbour gets it, unless someone else cares for
 * it first: a window without focus scrolls by no key, and a screen reader begins at the top again. A field that rests
 * while its form is saved has it again as soon as it can be written in.
 */
export function useKeptFocus() {
  useEffect(() => {
    let places: Place[] = []
    let timer: ReturnType<typeof setTimeout> | undefined
    const isLost = () =>
      document.activeElement === document.body && places.length > 0 && !places[0]!.element.isConnected
    const follow = new MutationObserver(changes => {
      const field = places[0]?.element
      if (changes.some(({ type, target }) => type === 'attributes' && target.contains(field ?? null)))
        comeBackTo(field)
      if (!isLost()) return
      clearTimeout(timer)
      timer = setTimeout(() => {
        const place = isLost() && placeLeft(places)
        if (place instanceof HTMLElement) standOn(place)
      }, OTHERS_FIRST_MS)
    })
    const remember = ({ target }: FocusEvent) => {
      places = placesFrom(target as Element)
    }
    // Whoever presses beside all controls lets go of the focus.
    const forget = () => {
      places = []
    }
    follow.observe(document.body, { childList: true, subtree: true, attributeFilter: ['disabled'] })
    document.addEventListener('focusin', remember)
    document.addEventListener('pointerdown', forget, true)
    return () => {
      clearTimeout(timer)
      follow.disconnect()
      document.removeEventListener('focusin', remember)
      document.removeEventListener('pointerdown', forget, true)
    }
  }, [])
}
