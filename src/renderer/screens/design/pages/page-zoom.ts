export const PAGE_ZOOMS = [1, 0.75, 0.5, 0.25]
const PAGE_ZOOM_MIN = 0.25
const PAGE_ZOOM_MAX = 2

export interface Wheel {
  deltaX: number
  deltaY: number
  ctrlKey: boolean
  shiftKey: boolean
}

export const wheelZoom = (zoom: number, deltaY: number) =>
  Math.round(Math.min(PAGE_ZOOM_MAX, Math.max(PAGE_ZOOM_MIN, zoom * Math.exp(-deltaY / 100))) * 100) / 100

/** A wheel that only turns one way goes sideways with Shift. */
export const wheelSteps = ({ deltaX, deltaY, shiftKey }: Wheel) =>
  shiftKey ? { x: deltaX || deltaY, y: 0 } : { x: deltaX, y: deltaY }
