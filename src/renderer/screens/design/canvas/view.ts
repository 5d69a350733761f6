/** Where the board stands under the viewport: the place of its origin, and viewport pixels per board pixel. */
export interface CanvasView {
  x: number
  y: number
  scale: number
}

export interface Size {
  width: number
  height: number
}

export const MIN_SCALE = 0.05
const MAX_SCALE = 2
/** Kept free around a fitted board, both sides together. */
export const FIT_MARGIN = { x: 96, y: 112 }

export const clampScale = (scale: number) => Math.min(MAX_SCALE, Math.max(MIN_SCALE, scale))

/** The board's point under (px, py) stays under it; at a bound the view doesn't drift. */
export function zoomAround(view: CanvasView, px: number, py: number, factor: number): CanvasView {
  const scale = clampScale(view.scale * factor)
  const change = scale / view.scale
  return { x: px - (px - view.x) * change, y: py - (py - view.y) * change, scale }
}

export const zoomTo = (view: CanvasView, px: number, py: number, scale: number) =>
  zoomAround(view, px, py, clampScale(scale) / view.scale)

/** The whole board in the middle, never enlarged. */
export function fitView(bounds: Size, layout: Size): CanvasView {
  const scale = clampScale(
    Math.min((bounds.width - FIT_MARGIN.x) / layout.width, (bounds.height - FIT_MARGIN.y) / layout.height, 1),
  )
  return {
    x: (bounds.width - layout.width * scale) / 2,
    y: (bounds.height - layout.height * scale) / 2,
    scale,
  }
}

export const viewTransform = ({ x, y, scale }: CanvasView) => `translate(${x}px, ${y}px) scale(${scale})`

export const boardPoint = ({ x, y, scale }: CanvasView, px: number, py: number) => ({
  x: (px - x) / scale,
  y: (py - y) / scale,
})
