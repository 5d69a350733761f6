import type { KeyboardEvent } from 'react'

type Step = { kind: 'focus'; card: HTMLElement } | { kind: 'move'; id: string; column: string }

const cardsOf = (column: Element) => [...column.querySelectorAll<HTMLElement>('[data-card]')]

/** What a key pressed on a card of a board asks for; null when it means something else. */
export function boardStep(press: KeyboardEvent, board: HTMLElement): Step | null {
  if (press.altKey || press.ctrlKey || press.metaKey || press.defaultPrevented) return null
  const card = (press.target as HTMLElement).closest<HTMLElement>('[data-card]')
  const column = card?.closest<HTMLElement>('[data-column]')
  if (!card || !column) return null
  const cards = cardsOf(column)
  const at = cards.indexOf(card)
  const sideways = { ArrowLeft: -1, ArrowRight: 1 }[press.key]
  if (sideways) {
    const columns = [...board.querySelectorAll<HTMLElement>('[data-column]')]
    const ahead = columns.slice(columns.indexOf(column))
    const behind = columns.slice(0, columns.indexOf(column)).reverse()
    const others = sideways > 0 ? ahead.slice(1) : behind
    if (press.shiftKey)
      return others[0] ? { kind: 'move', id: card.dataset.card!, column: others[0].dataset.column! } : null
    // Empty columns are passed over.
    const next = others.map(cardsOf).find(found => found.length > 0)
    return next ? { kind: 'focus', card: next[Math.min(at, next.length - 1)]! } : null
  }
  if (press.shiftKey) return null
  const down = { ArrowDown: 1, j: 1, ArrowUp: -1, k: -1 }[press.key]
  const target = down ? cards[at + down] : { Home: cards[0], End: cards.at(-1) }[press.key]
  return target ? { kind: 'focus', card: target } : null
}
