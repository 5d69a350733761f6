import type { AppLifecycle } from '@quorvane/desktop-platform'

const DRAIN_MS = 5000

/** Holds every request to quit until running work has stopped, but never for longer than five seconds. */
export function installQuitDrain(
  app: Pick<AppLifecycle, 'onQuitRequest' | 'quit'>,
  /** Ends what can end at once and gives the stops to wait for; safe to repeat. */
  beginStopping: () => (Promise<unknown> | undefined)[],
) {
  let drained = false

  async function drain() {
    let timer: NodeJS.Timeout | undefined
    const limit = new Promise(done => {
      timer = setTimeout(done, DRAIN_MS)
    })
    await Promise.race([Promise.allSettled(beginStopping()), limit])
    clearTimeout(timer)
    drained = true
    app.quit()
  }

  app.onQuitRequest(request => {
    if (drained) return
    request.hold()
    void drain()
  })
}
