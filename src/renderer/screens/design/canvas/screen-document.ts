// One screen's document as the canvas shows it: gestures that belong to the canvas are reported to it.

const before = (tag: RegExp, document: string, inserted: string) => {
  const at = document.search(tag)
  return at < 0 ? document + inserted : document.slice(0, at) + inserted + document.slice(at)
}

/** A scroll that reaches the end inside the screen goes no further. */
export const containPreviewScroll = (document: string) =>
  before(
    /<\/head>/i,
    document,
    '<style data-quorvane-scroll-containment>*{overscroll-behavior:contain!important}</style>',
  )

/** `bridgeId` comes back with every message of the document. */
export const canvasGestureDocument = (document: string, bridgeId: string) => {
  const id = JSON.stringify(bridgeId).replaceAll('<', '\\u003c')
  return before(/<\/body>/i, containPreviewScroll(document), `<script>(${gestures})(${id})</script>`)
}

// Runs inside the document, so that it is kept as text: a build must not change what it refers to.
const gestures = `function (bridgeId) {
  if (window.__quorvaneCanvasGesture) return
  window.__quorvaneCanvasGesture = true
  addEventListener('wheel', event => {
    if (!event.ctrlKey && !event.metaKey) return
    event.preventDefault()
    const { deltaX, deltaY, clientX, clientY, shiftKey } = event
    parent.postMessage({ type: 'quorvane:canvas-wheel', bridgeId, deltaX, deltaY, clientX, clientY, ctrlKey: true, shiftKey }, '*')
  }, { passive: false })
  addEventListener('keydown', event => {
    if (event.key === 'Escape' && !event.defaultPrevented) parent.postMessage({ type: 'quorvane:canvas-escape', bridgeId }, '*')
  })
  addEventListener('message', ({ data }) => {
    if (data && data.type === 'quorvane:theme' && (data.mode === 'light' || data.mode === 'dark'))
      document.documentElement.setAttribute('data-theme', data.mode)
  })
}`
