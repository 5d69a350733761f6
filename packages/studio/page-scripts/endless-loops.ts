// A screen whose loop never ends would take every other screen of its page with it, and the next version as well: all
// frames of the canvas share one thread. Each loop of a screen's source asks here whether it may go on.
const LONGEST_MS = Number(document.currentScript?.dataset.longestLoop ?? 1000)
/** To ask for the time costs more than most loops do. */
const TURNS_BETWEEN = 64

let turns = 0
let since = 0
const rest = new MessageChannel()
rest.port1.onmessage = () => {
  since = 0
}

Object.assign(window, {
  __quorvaneLoop() {
    if (turns++ % TURNS_BETWEEN) return
    const now = performance.now()
    if (!since) {
      since = now
      // Arrives once the browser has its turn again.
      rest.port2.postMessage(null)
    } else if (now - since > LONGEST_MS) {
      since = 0
      turns = 0
      throw new Error('A loop of this screen never ends')
    }
  },
})
