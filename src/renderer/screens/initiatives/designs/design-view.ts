// Where screens lie on the canvas and which part of it is looked at. A point (x, y) of the canvas shows at
// (view.x + x * view.scale, view.y + y * view.scale) of the frame.
import type { InitiativeDesignScreen } from '@quorvane/api-server'

export interface View {
  scale: number
  x: number
  y: number
}

export interface Size {
  width: number
  height: number
}

export interface Box extends Size {
  x: number
  y: number
}

const GAP = 56
const FALLBACK = { width: 390, height: 844 }
const MARGIN = 36
/** The names above the screens need more room than what is below. */
const LOWER = 10

const held = (scale: number) => Math.min(2, Math.max(0.05, scale))

export interface Placed extends Box {
  screen: InitiativeDesignScreen
}

export function layout(screens: InitiativeDesignScreen[]): { placed: Placed[]; content: Box } {
  let x = 0
  const placed = screens.map(screen => {
    const place = {
      screen,
      x,
      y: 0,
      width: screen.width ?? FALLBACK.width,
      height: screen.height ?? FALLBACK.height,
    }
    x += place.width + GAP
    return place
  })
  const content = {
    x: 0,
    y: 0,
    width: Math.max(1, x - GAP),
    height: Math.max(1, ...placed.map(one => one.height)),
  }
  return { placed, content }
}

/** Shows a whole box in the middle, never enlarged. */
export function fit(frame: Size, box: Box): View {
  const scale = held(
    Math.min((frame.width - 2 * MARGIN) / box.width, (frame.height - 2 * MARGIN) / box.height, 1),
  )
  return {
    scale,
    x: (frame.width - box.width * scale) / 2 - box.x * scale,
    y: (frame.height - box.height * scale) / 2 - box.y * scale + LOWER,
  }
}

/** What lies under the point stays there. */
export function zoom(view: View, factor: number, at: { x: number; y: number }): View {
  const scale = held(view.scale * factor)
  const grown = scale / view.scale
  return { scale, x: at.x - (at.x - view.x) * grown, y: at.y - (at.y - view.y) * grown }
}
