// Runs in a screen that a page shows in a frame of its own: the page's theme reaches it by message, and so do its
// gestures for the canvas reach the page.
import './endless-loops.ts'
import './memory-storage.ts'
import './sprites.ts'

const isLightOnly = document.currentScript?.dataset.quorvaneEmbedded === 'light'

function receive({ mode, css }: { mode?: unknown; css?: unknown }): void {
  const root = document.documentElement
  if (mode === 'light' || mode === 'dark') {
    root.dataset.theme = mode
    root.style.colorScheme = isLightOnly ? 'only light' : mode
  }
  if (typeof css !== 'string') return
  let style = document.querySelector('style[data-quorvane-theme]')
  if (!style) {
    style = document.createElement('style')
    style.setAttribute('data-quorvane-theme', '')
    document.head.append(style)
  }
  if (style.textContent !== css) style.textContent = css
}

addEventListener('message', ({ source, data }) => {
  if (source === parent && data?.type === 'quorvane:theme') receive(data)
})
addEventListener('DOMContentLoaded', () => parent.postMessage({ type: 'quorvane:theme-wanted' }, '*'))

addEventListener(
  'wheel',
  event => {
    if (!event.ctrlKey && !event.metaKey) return
    event.preventDefault()
    const { deltaX, deltaY, clientX, clientY, shiftKey } = event
    parent.postMessage({ type: 'quorvane:canvas-wheel', deltaX, deltaY, clientX, clientY, shiftKey }, '*')
  },
  { passive: false },
)
addEventListener('keydown', event => {
  if (event.key === 'Escape' && !event.defaultPrevented)
    parent.postMessage({ type: 'quorvane:canvas-escape' }, '*')
})
