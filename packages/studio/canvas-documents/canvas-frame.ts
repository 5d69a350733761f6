// The page that every canvas frame loads first. It holds nothing of a project; it takes one document from the canvas
// that embeds it and becomes that document, still under the policy that it was served with. A page of many screens
// goes on drawing them after its load; it is drawn once it has nothing left to do. One that moves never rests.
import { CANVAS_FRAME_SCRIPT } from '../built-scripts/page-scripts.ts'

export const CANVAS_FRAME_DOCUMENT = `<!doctype html>
<meta charset="utf-8">
<script>${CANVAS_FRAME_SCRIPT}</script>
<script>
addEventListener('message', function take(event) {
  const message = event.data
  if (event.source !== parent || message?.type !== 'quorvane:frame-document' || typeof message.html !== 'string') return
  removeEventListener('message', take)
  document.open()
  addEventListener('load', () => {
    parent.postMessage({ type: 'quorvane:frame-loaded' }, '*')
    requestIdleCallback(() => parent.postMessage({ type: 'quorvane:frame-drawn' }, '*'), { timeout: 3000 })
  }, { once: true })
  document.write(message.html)
  document.close()
})
parent.postMessage({ type: 'quorvane:frame-ready' }, '*')
</script>
`
