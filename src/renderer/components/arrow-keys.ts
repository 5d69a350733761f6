import type { KeyboardEvent } from 'react'

const STEPS: Record<string, (at: number, last: number) => number> = {
  ArrowDown: (at, last) => Math.min(at + 1, last),
  ArrowUp: at => Math.max(at - 1, 0),
  Home: () => 0,
  End: (_, last) => last,
}

/** Key handler of a list of links or buttons: the arrows move inside it, Tab leaves it. */
export function moveByArrows(event: KeyboardEvent<HTMLElement>) {
  const step = STEPS[event.key]
  if (!step || event.defaultPrevented) return
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('a[href], button:enabled')]
  const at = rows.indexOf(document.activeElement as HTMLElement)
  if (at < 0) return
  event.preventDefault()
  rows[step(at, rows.length - 1)]?.focus()
}
