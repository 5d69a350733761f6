// What every frame of the canvas has before a document of the studio runs in it.
import './endless-loops.ts'
import './memory-storage.ts'
import './sprites.ts'

/** The latest tasks that scripts of this frame held its thread with; what their promises did is part of them. */
let own: PerformanceEntry[] = []
const keep = (tasks: PerformanceEntry[]) => {
  own = [...own, ...tasks.filter(({ name }) => /^self|descendant$/.test(name))].slice(-20)
}
const watch = new PerformanceObserver(tasks => keep(tasks.getEntries()))
watch.observe({ type: 'longtask' })

Object.assign(window, {
  /** The desktop ended the script that ran at this moment, in this frame or another one of the same thread. */
  __quorvaneScriptEnded(moment: number) {
    keep(watch.takeRecords())
    const wasOwn = own.some(
      ({ startTime, duration }) => startTime <= moment && moment <= startTime + duration,
    )
    if (wasOwn) parent.postMessage({ type: 'quorvane:frame-stuck' }, '*')
  },
})
