import type { MouseEvent } from 'react'

/** The second half of a double-click is no answer to a question that the first half has raised. */
export const isDoubleClick = ({ detail }: Pick<MouseEvent, 'detail'>) => detail > 1

const PRESSED = 'button, a[href], [role=button], summary'

/**
 * A double-click is for what its first half pressed. Whatever has come under the pointer meanwhile, like the next row of
 * a list that the first half has shortened, waits for a press of its own. What leads through a list, one press a step,
 * says so with `data-steps`.
 */
export function holdSecondClicks() {
  let first: { button: Element | null; name: string | null } | undefined
  const onClick = (event: globalThis.MouseEvent) => {
    const button = event.target instanceof Element ? event.target.closest(PRESSED) : null
    const name = button?.getAttribute('aria-label') ?? null
    if (event.detail <= 1) {
      first = { button, name }
      return
    }
    if (!button || !first?.button || button.hasAttribute('data-steps')) return
    if (button === first.button && name === first.name) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener('click', onClick, true)
  return () => window.removeEventListener('click', onClick, true)
}
