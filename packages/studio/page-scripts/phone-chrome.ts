// The phone marks of a single screen's document. Their ink follows whatever the screen shows under each of them.
import type { DeviceChrome } from '../chrome/device-chrome.ts'
import { DARK_INK, LIGHT_INK } from '../chrome/measures.ts'
import { channelsOf, inkFor } from './ink.ts'
import { drawPhoneMarks } from './phone-marks.ts'

interface Ink {
  color: string
  /** The colours of a picture can't be known from its style, so the ink brings its own edge. */
  outlined: boolean
}

const OUTLINE = 'drop-shadow(0 0 1px rgba(0,0,0,.9)) drop-shadow(0 1px 1px rgba(0,0,0,.65))'
/**
 * Weights are fractions that may add up to slightly less than 1, so cover above this counts as
 * full and ends the walk in inkAt.
 */
const OPAQUE = 0.99

export function drawPhoneChrome(shadow: ShadowRoot, chrome: DeviceChrome): void {
  const { time, indicators, home } = drawPhoneMarks(shadow, chrome, 'fixed')
  // A dark appearance gets light ink and a light one dark. With auto this is undefined, and each
  // mark is judged by what lies under it.
  const fixedInk = { dark: LIGHT_INK, light: DARK_INK, auto: undefined }[chrome.appearance]

  const update = () => {
    const points: [HTMLElement, number, number][] = [
      [time, 40, chrome.top / 2],
      [indicators, innerWidth - 45, chrome.top / 2],
      [home, innerWidth / 2, innerHeight - 10],
    ]
    for (const [mark, x, y] of points) {
      const ink = fixedInk ? { color: fixedInk, outlined: false } : inkAt(x, y, shadow.host)
      mark.style.color = ink.color
      mark.style.mixBlendMode = 'normal'
      mark.style.filter = ink.outlined ? OUTLINE : 'none'
    }
  }

  // True while a frame is already booked, so a burst of changes costs one update.
  let asked = false
  const updateSoon = () => {
    if (asked) return
    asked = true
    requestAnimationFrame(() => {
      asked = false
      update()
    })
  }
  update()
  updateSoon()
  // The marks live in a shadow tree, which an observer of the document doesn't look into, so the
  // styles that update writes don't call it again.
  new MutationObserver(updateSoon).observe(document, {
    subtree: true,
    childList: true,
    attributes: true,
    attributeFilter: ['style', 'class', 'data-theme', 'data-color-scheme'],
  })
  addEventListener('resize', updateSoon)
  // Scrolling inside a pane doesn't bubble, so the window hears of it only while capturing.
  addEventListener('scroll', updateSoon, true)
  addEventListener('load', updateSoon, true)
}

function inkAt(x: number, y: number, chrome: Element): Ink {
  // Below a short body nothing but the root is found, which shows the body's colour.
  const surface = document
    .elementsFromPoint(x, y)
    .find(found => found !== chrome && found !== document.documentElement)
  let element: Element | null = surface ?? document.body
  const gathered = { red: 0, green: 0, blue: 0, alpha: 0 }
  for (; element && gathered.alpha <= OPAQUE; element = element.parentElement) {
    const style = getComputedStyle(element)
    if (style.backgroundImage !== 'none' || element.matches('img, video, canvas, svg'))
      return { color: LIGHT_INK, outlined: true }
    const layer = channelsOf(style.backgroundColor)
    if (!layer) break
    // Layers are stacked from the front, each filling only what is still uncovered. Black with
    // alpha 128 over solid white: black weighs 0.502, white the remaining 0.498, and each channel
    // comes to about 127.
    const weight = (layer[3] / 255) * (1 - gathered.alpha)
    gathered.red += layer[0] * weight
    gathered.green += layer[1] * weight
    gathered.blue += layer[2] * weight
    gathered.alpha += weight
  }
  // What no layer covered counts as white, also when a colour without channels ended the walk.
  const white = 255 * (1 - gathered.alpha)
  const ground = [gathered.red + white, gathered.green + white, gathered.blue + white] as const
  return { color: inkFor(ground), outlined: false }
}
