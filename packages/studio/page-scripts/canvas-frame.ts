// What every frame of the canvas has before a document of the studio runs in it.
import './endless-loops.ts'
import './memory-storage.ts'

/** After eight seconds the desktop ends a script, and what was being drawn stays half done. A slow page gets there. */
const STUCK_MS = 7500

new PerformanceObserver(tasks => {
  const isStuck = tasks
    .getEntries()
    .some(({ name, duration }) => duration > STUCK_MS && /^self|descendant$/.test(name))
  if (isStuck) parent.postMessage({ type: 'quorvane:frame-stuck' }, '*')
}).observe({ type: 'longtask', buffered: true })
