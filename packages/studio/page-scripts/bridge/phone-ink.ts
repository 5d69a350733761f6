// The marks of phones whose screens share this page: dark on a light screen, light on a dark one. What lies under each
// mark is read from the screen's own elements: a point of the page may be far out of sight, where nothing is found.
import { channelsOf, inkFor } from '../ink.ts'
import { CHROME_TAG, screenHosts } from './hosts.ts'

const DEEPEST = 8
const OPAQUE = 250
/** Screens fade from one mode to the other. */
const FADED_MS = 400

type End = 'firstElementChild' | 'lastElementChild'

function groundAt(host: HTMLElement, end: End) {
  let ground = channelsOf(getComputedStyle(host).backgroundColor)
  let element = host.shadowRoot?.querySelector<HTMLElement>('.quorvane-screen') ?? null
  for (let depth = 0; element && depth < DEEPEST; depth++) {
    const color = channelsOf(getComputedStyle(element).backgroundColor)
    if (color && color[3] > OPAQUE && element.offsetWidth > host.offsetWidth / 2) ground = color
    element = element[end] as HTMLElement | null
  }
  return ground
}

function inkPhones(): void {
  for (const host of screenHosts()) {
    const marks = host.shadowRoot?.querySelector(`${CHROME_TAG}[data-auto-ink]`)?.shadowRoot
    if (!marks) continue
    for (const [name, end] of [
      ['time', 'firstElementChild'],
      ['indicators', 'firstElementChild'],
      ['home', 'lastElementChild'],
    ] as const) {
      const ground = groundAt(host, end)
      const mark = marks.getElementById(name)
      if (ground && mark) mark.style.color = inkFor(ground)
    }
  }
}

let fading: ReturnType<typeof setTimeout> | undefined

/** After the screens were drawn, or have changed their mode. */
export function inkPhonesSoon(): void {
  clearTimeout(fading)
  requestAnimationFrame(inkPhones)
  fading = setTimeout(inkPhones, FADED_MS)
}
