// The window messages between the studio canvas and the page document that it shows in an isolated frame.

export type ScreenRenderStatus = { state: 'rendered' } | { state: 'error'; message: string }

interface WheelOnCanvas {
  deltaX: number
  deltaY: number
  clientX: number
  clientY: number
  /** Control or Command held: a zoom. */
  ctrlKey: boolean
  shiftKey: boolean
}

export type PageToCanvasMessage =
  | { type: 'quorvane:page-ready'; screens: Record<string, ScreenRenderStatus> }
  | {
      type: 'quorvane:element-selected'
      screenId: string
      /** "<path>:<line>" of the source that drew the element. */
      src: string | null
      /** Lower case; "screen" for a whole screen. */
      tag: string
      label: string
    }
  /** From inside the screen that the founder works in. */
  | ({ type: 'quorvane:canvas-wheel'; bridgeId: string } & WheelOnCanvas)
  | ({ type: 'quorvane:page-wheel' } & WheelOnCanvas)
  | {
      type: 'quorvane:page-pointer'
      kind: 'pointerdown' | 'pointermove' | 'pointerup' | 'pointercancel'
      pointerId: number
      button: number
      buttons: number
      clientX: number
      clientY: number
      screenX: number
      screenY: number
    }
  | { type: 'quorvane:canvas-escape'; bridgeId: string | null }

export type CanvasToPageMessage =
  | { type: 'quorvane:canvas-view'; x: number; y: number; scale: number }
  | { type: 'quorvane:request-page-status' }
  | { type: 'quorvane:theme'; mode: 'light' | 'dark' }
  | { type: 'quorvane:select-mode'; on: boolean; color?: string }
  /** Anything but a text means that no screen is active. */
  | { type: 'quorvane:activate'; screenId: string | null }
