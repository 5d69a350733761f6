import type { Camera } from './camera.ts'

/** A press that moves less than this is a click. */
const CLICK_SLOP = 4

interface Place {
  pointerId: number
  screenX: number
  screenY: number
}

/** One press at a time: a click, or a drag that moves the board exactly as far as the pointer. */
export class Press {
  #current: (Place & { from: { x: number; y: number }; target: string | null; moved: boolean }) | null = null
  /** A drag has ended over something that must not take it for a click. */
  dragged = false
  readonly #camera: Camera
  readonly #showDragging: (dragging: boolean) => void

  constructor(camera: Camera, showDragging: (dragging: boolean) => void) {
    this.#camera = camera
    this.#showDragging = showDragging
  }

  begin({ pointerId, screenX, screenY }: Place, target: string | null) {
    const { x, y } = this.#camera.view
    this.#current = { pointerId, screenX, screenY, target, from: { x, y }, moved: false }
    this.dragged = false
  }

  move({ pointerId, screenX, screenY }: Place) {
    const press = this.#current
    if (press?.pointerId !== pointerId) return
    const right = screenX - press.screenX
    const down = screenY - press.screenY
    if (!press.moved) {
      if (Math.hypot(right, down) < CLICK_SLOP) return
      press.moved = true
      this.dragged = true
      this.#camera.release()
      this.#showDragging(true)
    }
    this.#camera.show({ ...this.#camera.view, x: press.from.x + right, y: press.from.y + down })
  }

  /** What was pressed, when it was a click. */
  end(pointerId: number): { target: string | null } | null {
    const press = this.#current
    if (press?.pointerId !== pointerId) return null
    this.cancel(pointerId)
    return press.moved ? null : { target: press.target }
  }

  cancel(pointerId: number) {
    if (this.#current?.pointerId !== pointerId) return
    this.#current = null
    this.#showDragging(false)
  }
}
