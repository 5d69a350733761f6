import type { CanvasToPageMessage } from '@shared/page-bridge.ts'
import type { CanvasView } from './view.ts'

/** Screens this close to the viewport stay drawn, so that none pops in at the edge. */
const MARGIN = 400

export interface Place {
  x: number
  y: number
  width: number
  height: number
}

/**
 * The frames on a canvas. One of a single screen knows its id; the frame of a whole page has none, and while its
 * document is replaced there are two of them.
 */
export class PageFrames {
  readonly #screenOf = new Map<HTMLIFrameElement, string | null>()

  add(frame: HTMLIFrameElement, screenId: string | null) {
    this.#screenOf.set(frame, screenId)
    return () => {
      this.#screenOf.delete(frame)
    }
  }

  /** The frame that a window message came from. */
  sender(source: MessageEventSource | null) {
    for (const [frame, screenId] of this.#screenOf)
      if (source && frame.contentWindow === source) return { frame, screenId }
    return null
  }

  tellPage(message: CanvasToPageMessage) {
    for (const [frame, screenId] of this.#screenOf)
      if (screenId === null) frame.contentWindow?.postMessage(message, '*')
  }

  tellAll(message: CanvasToPageMessage) {
    for (const frame of this.#screenOf.keys()) frame.contentWindow?.postMessage(message, '*')
  }

  /** Many isolated frames are slow to move; those out of sight take no part, but for the one that is worked in. */
  hideFar(
    view: CanvasView,
    size: { width: number; height: number },
    places: Map<string, Place>,
    kept: string | null,
  ) {
    for (const [frame, screenId] of this.#screenOf) {
      const place = screenId !== null && screenId !== kept && places.get(screenId)
      const display = place && isFar(place, view, size) ? 'none' : ''
      if (frame.style.display !== display) frame.style.display = display
    }
  }
}

export const isFar = (place: Place, { x, y, scale }: CanvasView, size: { width: number; height: number }) => {
  const left = x + place.x * scale
  const top = y + place.y * scale
  return (
    left + place.width * scale < -MARGIN ||
    top + place.height * scale < -MARGIN ||
    left > size.width + MARGIN ||
    top > size.height + MARGIN
  )
}
