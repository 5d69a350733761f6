// A closed laptop wakes for moments, many times a night: no turn that begins there gets anywhere.

const LOOK_MS = 5000
/** Nothing runs while the machine sleeps: a look that comes this late has slept through. */
const SLEPT_MS = 20_000

export function watchSleep() {
  let looked = Date.now()
  /** Whoever starts Quorvane is there. */
  let awakeMs = Number.POSITIVE_INFINITY
  function look() {
    const passed = Date.now() - looked
    looked += passed
    // A clock that is set back takes nothing away.
    awakeMs = passed > SLEPT_MS ? 0 : awakeMs + Math.max(passed, 0)
  }
  const looking = setInterval(look, LOOK_MS).unref()
  return {
    /** How long this machine has been awake since it last slept. */
    awakeMs() {
      look()
      return awakeMs
    },
    stop: () => clearInterval(looking),
  }
}
