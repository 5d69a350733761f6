// Screen hosts come and go with the page's own scripts, so they are looked up each time.
import type { PageToCanvasMessage } from '@shared/page-bridge.ts'

export const CHROME_TAG = 'studio-device-chrome'
const SCREEN = 'data-quorvane-screen'

export const screenHosts = () => [...document.querySelectorAll<HTMLElement>(`[${SCREEN}]`)]
export const screenIdOf = (host: Element) => host.getAttribute(SCREEN)!

/** The elements under an event, innermost first, through every shadow root. */
export const elementsOn = (event: Event) =>
  event.composedPath().filter((target): target is HTMLElement => target instanceof Element)

export const hostOn = (elements: HTMLElement[]) => elements.find(element => element.hasAttribute(SCREEN))

export const tellCanvas = (message: PageToCanvasMessage) => parent.postMessage(message, '*')

let activeId: string | null = null

/** The screen that the founder works in; the others take no pointer. */
export const activeScreenId = () => activeId

export function activate(screenId: unknown): void {
  activeId = typeof screenId === 'string' ? screenId : null
  for (const host of screenHosts()) host.toggleAttribute('data-inert', screenIdOf(host) !== activeId)
}

export function isInActiveScreen(event: Event): boolean {
  const host = hostOn(elementsOn(event))
  return host !== undefined && screenIdOf(host) === activeId
}
