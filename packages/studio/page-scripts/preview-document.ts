// What a document has before anything of it runs, when a preview renders it.
import './endless-loops.ts'

declare global {
  interface Window {
    /** When a script last asked for a frame to draw in. */
    __quorvaneFrameAt?: number
  }
}

const { requestAnimationFrame } = window
window.requestAnimationFrame = callback => {
  window.__quorvaneFrameAt = performance.now()
  return requestAnimationFrame(callback)
}
