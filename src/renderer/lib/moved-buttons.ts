// A queue moves when something new arrives or an agent takes a proposal back. Whoever was about to press then meets the
// button of another card, perhaps of a command that they never saw.

/** On whatever waits for the founder's word. */
export const DECIDES = { 'data-decides': '' }
const BUTTONS = '[data-decides] :is(button, a[href])'

const LOOK_EVERY_MS = 100
/** As long as it takes to see that something else stands there. */
const HOLD_MS = 500
/** By then whatever slides in has arrived. Until the next sign of life nothing moves, often for hours. */
const REST_AFTER_MS = 1000

interface Look {
  at: number
  x: number
  y: number
  /** What one could press there, and all that lay beneath it. */
  stood: Element[]
}

/**
 * A button that has come under the pointer where another stood a moment ago takes no press. One that stood there all the
 * time does, and so does what the founder moved.
 */
export function holdMovedPresses() {
  let pointer: MouseEvent | undefined
  /** It makes room for the next one by the founder's own word. One that stays at work has them press again. */
  let answered: { button: Element | null; at: number } | undefined
  const makesRoom = (button: Element) =>
    button === answered?.button && performance.now() - answered.at < HOLD_MS
  let looks: Look[] = []
  const recent = () => looks.filter(({ at }) => performance.now() - at < HOLD_MS)
  let timer: ReturnType<typeof setInterval> | undefined
  let restAt = 0
  const rest = () => {
    clearInterval(timer)
    timer = undefined
  }
  const wake = () => {
    const now = performance.now()
    restAt = now + REST_AFTER_MS
    if (timer) return
    // What was seen last has stood there until now.
    for (const seen of looks) seen.at = now
    timer = setInterval(look, LOOK_EVERY_MS)
  }
  function look() {
    if (performance.now() > restAt) return rest()
    if (!pointer) return
    const { clientX: x, clientY: y } = pointer
    const stood = document.elementsFromPoint(x, y)
    looks = recent()
    const button = stood[0]?.closest(BUTTONS)
    if (button && !makesRoom(button)) looks.push({ at: performance.now(), x, y, stood })
  }
  const follow = (event: MouseEvent) => {
    pointer = event
    wake()
    // What stands there now may be gone by the next look.
    look()
  }
  const forget = () => {
    looks = []
    wake()
  }
  const hasCome = (button: Element) =>
    recent().some(
      ({ x, y, stood }) => !stood.includes(button) && button.contains(document.elementFromPoint(x, y)),
    )
  function onClick(event: MouseEvent) {
    const pressed = event.target instanceof Element ? event.target.closest(BUTTONS) : null
    // A key presses what has the focus, wherever that stands.
    if (event.detail > 0 && pressed && hasCome(pressed)) {
      event.preventDefault()
      event.stopImmediatePropagation()
    } else if (pressed?.ariaDisabled !== 'true') {
      answered = { button: pressed, at: performance.now() }
      forget()
    }
  }
  const changes = new MutationObserver(wake)
  changes.observe(document, { subtree: true, childList: true, attributes: true, characterData: true })
  const ended = new AbortController()
  const { signal } = ended
  // A picture takes its room when it arrives.
  document.addEventListener('load', wake, { capture: true, signal })
  for (const moved of ['pointermove', 'pointerdown'] as const)
    window.addEventListener(moved, follow, { capture: true, signal })
  for (const own of ['scroll', 'resize', 'keydown'])
    window.addEventListener(own, forget, { capture: true, signal })
  window.addEventListener('click', onClick, { capture: true, signal })
  return () => {
    rest()
    changes.disconnect()
    ended.abort()
  }
}
