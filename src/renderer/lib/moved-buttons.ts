// A queue moves when something new arrives or an agent takes a proposal back. Whoever was about to press then meets the
// button of another card, perhaps of a command that they never saw.

/** On whatever waits for the founder's word. */
export const DECIDES = { 'data-decides': '' }
const BUTTONS = '[data-decides] :is(button, a[href])'

const LOOK_EVERY_MS = 100
/** As long as it takes to see that something else stands there. */
const HOLD_MS = 500

interface Look {
  at: number
  places: { button: Element; place: DOMRect }[]
}

const holds = ({ left, right, top, bottom }: DOMRect, { clientX, clientY }: MouseEvent) =>
  left <= clientX && clientX <= right && top <= clientY && clientY <= bottom

/** Where another button stood a moment ago, none takes a press. What the founder moves by a press or by scrolling may. */
export function holdMovedPresses() {
  let looks: Look[] = []
  const recent = () => looks.filter(({ at }) => performance.now() - at < HOLD_MS)
  const look = () => {
    const places = [...document.querySelectorAll(BUTTONS)].map(button => ({
      button,
      place: button.getBoundingClientRect(),
    }))
    looks = [...recent(), { at: performance.now(), places }]
  }
  const forget = () => {
    looks = []
  }
  function onClick(event: MouseEvent) {
    const pressed = event.target instanceof Element && event.target.closest(BUTTONS)
    const isMoved = recent().some(({ places }) =>
      places.some(({ button, place }) => button !== pressed && holds(place, event)),
    )
    // A key presses what has the focus, wherever that stands.
    if (event.detail > 0 && pressed && isMoved) {
      event.preventDefault()
      event.stopImmediatePropagation()
    } else forget()
  }
  const timer = setInterval(look, LOOK_EVERY_MS)
  window.addEventListener('click', onClick, true)
  window.addEventListener('scroll', forget, true)
  return () => {
    clearInterval(timer)
    window.removeEventListener('click', onClick, true)
    window.removeEventListener('scroll', forget, true)
  }
}
