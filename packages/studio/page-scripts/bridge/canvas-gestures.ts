// Gestures that belong to the canvas: everything but what the founder does inside the active screen.
import type { PageToCanvasMessage } from '@shared/page-bridge.ts'
import { activeScreenId, elementsOn, hostOn, isInActiveScreen, tellCanvas } from './hosts.ts'
import { isSelecting } from './select-mode.ts'

type PointerKind = Extract<PageToCanvasMessage, { type: 'quorvane:page-pointer' }>['kind']

export function forwardWheel(event: WheelEvent): void {
  const zooms = event.ctrlKey || event.metaKey
  const inScreen = isInActiveScreen(event)
  // A plain wheel inside the active screen keeps its default, so the screen scrolls itself. With
  // ctrl or meta held it goes on to the canvas instead.
  if (inScreen && !zooms) return
  event.preventDefault()
  const { deltaX, deltaY, clientX, clientY, shiftKey } = event
  // Either modifier counts as ctrl here: meta with a wheel arrives as ctrlKey true.
  const wheel = { deltaX, deltaY, clientX, clientY, ctrlKey: zooms, shiftKey }
  tellCanvas(
    inScreen
      ? { type: 'quorvane:canvas-wheel', bridgeId: activeScreenId()!, ...wheel }
      : { type: 'quorvane:page-wheel', ...wheel },
  )
}

/**
 * Id of the pointer whose press was last passed on, undefined once that gesture has ended. Moves
 * and releases of other pointers are dropped.
 */
let forwarded: number | undefined

export function forwardPress(event: PointerEvent): void {
  // While selecting, a press on a screen host stays here, but one beside the hosts still goes to
  // the canvas.
  if (isInActiveScreen(event) || (isSelecting() && hostOn(elementsOn(event)))) return
  forwarded = event.pointerId
  try {
    document.body.setPointerCapture(event.pointerId)
  } catch {
    // A pointer that is gone already needs no capture.
  }
  tellPointer(event)
}

export function forwardPointer(event: PointerEvent): void {
  if (event.pointerId !== forwarded) return
  // Whatever isn't a move ends the gesture, so later events of this pointer are ignored until its
  // next press.
  if (event.type !== 'pointermove') forwarded = undefined
  tellPointer(event)
}

function tellPointer({ type, pointerId, button, buttons, clientX, clientY, screenX, screenY }: PointerEvent) {
  const kind = type as PointerKind
  const place = { clientX, clientY, screenX, screenY }
  tellCanvas({ type: 'quorvane:page-pointer', kind, pointerId, button, buttons, ...place })
}

export function forwardEscape(event: KeyboardEvent): void {
  // An Escape that a handler has already used up stays in the page.
  if (event.key !== 'Escape' || event.defaultPrevented) return
  tellCanvas({ type: 'quorvane:canvas-escape', bridgeId: activeScreenId() })
}
