import { type CanvasView, fitView, type Size, zoomAround, zoomTo } from './view.ts'

/** How long a zoom rests before its owner hears of it. */
const SETTLE_MS = 120

export interface Wheel {
  deltaX: number
  deltaY: number
  shiftKey: boolean
  zooms: boolean
}

interface Surroundings {
  /** Of the viewport; null while it has none. */
  size(): Size | null
  /** Called at most once a displayed frame, with the newest view. */
  paint(view: CanvasView): void
  /** Hands a settled scale to the owner. */
  commit(scale: number): void
}

/** The moving view of a canvas, outside of React: a gesture changes one style and renders nothing. */
export class Camera {
  view: CanvasView
  #committed: number
  #fits = true
  #settling: ReturnType<typeof setTimeout> | undefined
  #painting = 0
  /** The second half of the latest turn of a zoom, shown one frame after the first. */
  #rest: (() => CanvasView) | undefined
  readonly #around: Surroundings

  constructor(zoom: number, around: Surroundings) {
    this.view = { x: 0, y: 0, scale: zoom }
    this.#committed = zoom
    this.#around = around
  }

  show(view: CanvasView) {
    this.#rest = undefined
    this.view = view
    this.#painting ||= requestAnimationFrame(() => this.paint())
  }

  /** At once, for a change that must be on the very next frame with others. */
  paint() {
    cancelAnimationFrame(this.#painting)
    this.#painting = 0
    this.#around.paint(this.view)
    if (this.#rest) this.show(this.#rest())
  }

  /** The founder has taken the view over: a resize no longer refits it. */
  release() {
    this.#fits = false
  }

  fit(layout: Size) {
    const size = this.#around.size()
    if (!size?.width || !size.height) return
    this.#fits = true
    this.show(fitView(size, layout))
    this.#commit()
  }

  /** Keeps the board fitted while the founder hasn't moved it, without showing it unfitted in between. */
  refit(layout: Size) {
    if (this.#fits) this.fit(layout)
    this.paint()
  }

  wheel({ deltaX, deltaY, shiftKey, zooms }: Wheel, px: number, py: number) {
    this.release()
    if (zooms) {
      // A wheel and the display keep no common time: one frame would get two turns and the next one none.
      const half = () => zoomAround(this.view, px, py, Math.exp(-deltaY / 200))
      if (this.#rest) this.view = this.#rest()
      this.show(half())
      this.#rest = half
      clearTimeout(this.#settling)
      this.#settling = setTimeout(() => this.#settle(), SETTLE_MS)
      return
    }
    this.pan(shiftKey && deltaX === 0 ? deltaY : deltaX, shiftKey ? 0 : deltaY)
  }

  pan(right: number, down: number) {
    this.show({ ...this.view, x: this.view.x - right, y: this.view.y - down })
  }

  /** The owner's own choice zooms around the middle; its echo of a commit changes nothing. */
  receive(zoom: number) {
    if (Math.abs(zoom - this.#committed) < 1e-6) return
    this.#committed = zoom
    const { width, height } = this.#around.size() ?? { width: 0, height: 0 }
    this.show(zoomTo(this.view, width / 2, height / 2, zoom))
  }

  stop() {
    clearTimeout(this.#settling)
    cancelAnimationFrame(this.#painting)
    this.#painting = 0
  }

  /** Where frames are few, half of the last turn may still wait for its own. */
  #settle() {
    if (this.#rest) this.show(this.#rest())
    this.#commit()
  }

  #commit() {
    clearTimeout(this.#settling)
    this.#committed = this.view.scale
    this.#around.commit(this.view.scale)
  }
}
