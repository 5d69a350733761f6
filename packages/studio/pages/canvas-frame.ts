// What every frame of the canvas has before a document of the studio runs in it.
import './endless-loops.ts'
import './memory-storage.ts'

/** The desktop ends a script that keeps the canvas waiting; what was being drawn then stays half done. */
const STUCK_MS = 5000

new PerformanceObserver(tasks => {
  const isStuck = tasks
    .getEntries()
    .some(({ name, duration }) => duration > STUCK_MS && /^self|descendant$/.test(name))
  if (isStuck) parent.postMessage({ type: 'quorvane:frame-stuck' }, '*')
}).observe({ type: 'longtask', buffered: true })
