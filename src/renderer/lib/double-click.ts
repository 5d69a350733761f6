import type { MouseEvent } from 'react'

/** The second half of a double-click is no answer to a question that the first half has raised. */
export const isDoubleClick = ({ detail }: Pick<MouseEvent, 'detail'>) => detail > 1

const PRESSED = 'button, a[href], [role=button], summary, [role=option], [role^=menuitem]'

/**
 * One press does one thing. The second half of a double-click is for what its first half pressed: whatever has come under
 * the pointer meanwhile, like the next row of a list that the first half has shortened, or "Resume" where "Pause" stood,
 * waits for a press of its own. So does a button that gets the focus while Enter is held down. What leads through a list,
 * one press a step, says so with `data-steps`.
 */
export function holdSecondPresses() {
  let first: { button: Element | null; says: string | null } | undefined
  const buttonOf = ({ target }: Event) => (target instanceof Element ? target.closest(PRESSED) : null)
  const onPress = (event: globalThis.MouseEvent) => {
    const button = buttonOf(event)
    const says = button && (button.getAttribute('aria-label') ?? button.textContent)
    if (event.detail <= 1) {
      first = { button, says }
      return
    }
    // An entry of a list may be gone before its click is told, so that the first half counts from when it goes down.
    if (event.type !== 'click') return
    if (!button || !first?.button || button.hasAttribute('data-steps')) return
    if (button === first.button && says === first.says) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  const onKey = (event: KeyboardEvent) => {
    if (event.key === 'Enter' && event.repeat && buttonOf(event)?.hasAttribute('data-steps') === false)
      event.preventDefault()
  }
  window.addEventListener('mousedown', onPress, true)
  window.addEventListener('click', onPress, true)
  window.addEventListener('keydown', onKey, true)
  return () => {
    window.removeEventListener('mousedown', onPress, true)
    window.removeEventListener('click', onPress, true)
    window.removeEventListener('keydown', onKey, true)
  }
}
