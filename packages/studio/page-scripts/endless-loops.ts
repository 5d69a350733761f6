// A screen whose loop never ends would take every other screen of its page with it, and the next version as well: all
// frames of the canvas share one thread. Each loop of a screen's source asks here whether it may go on.
const LONGEST_MS = Number(document.currentScript?.dataset.longestLoop ?? 1000)
/** Where the time jumps between two questions, the loop had to wait: for a busy machine, or for one that slept. */
const LONGEST_STEP_MS = 20
/** To ask for the time costs more than most loops do. */
const TURNS_BETWEEN = 64

let turns = 0
let last = 0
let spent = 0
const rest = new MessageChannel()
rest.port1.onmessage = () => {
  last = 0
  spent = 0
}

Object.assign(window, {
  __quorvaneLoop() {
    if (turns++ % TURNS_BETWEEN) return
    const now = performance.now()
    // Arrives once the browser has its turn again.
    if (!last) rest.port2.postMessage(null)
    else spent += Math.min(now - last, LONGEST_STEP_MS)
    last = now
    if (spent <= LONGEST_MS) return
    last = 0
    spent = 0
    turns = 0
    throw new Error('A loop of this screen never ends')
  },
})
