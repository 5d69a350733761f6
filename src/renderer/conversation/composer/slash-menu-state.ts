import type { SessionCommand } from '@quorvane/api-server'
import { type KeyboardEvent, type RefObject, useState } from 'react'
import { useDismiss } from '../../components/dismiss.ts'
import { commandQuery, filterCommands } from './session-commands.ts'

/** Which commands the draft asks for, which of them is highlighted, and the keys that move and pick. */
export function useSlashMenu({
  draft,
  items,
  box,
  onPick,
}: {
  draft: string
  /** None for a composer without commands. */
  items: readonly SessionCommand[] | undefined
  /** Presses inside it keep the menu open. */
  box: RefObject<Element | null>
  onPick(text: string): void
}) {
  const query = items ? commandQuery(draft) : null
  const [dismissed, setDismissed] = useState<string | null>(null)
  const [highlight, setHighlight] = useState({ query, index: 0 })
  if (query === null && dismissed !== null) setDismissed(null)

  const open = query !== null && query !== dismissed
  const matches = open ? filterCommands(items ?? [], query) : []
  const highlighted = highlight.query === query ? Math.min(highlight.index, matches.length - 1) : 0
  const move = (index: number) => setHighlight({ query, index })
  const dismiss = () => setDismissed(query)
  const pick = ({ name }: SessionCommand) => onPick(`/${name} `)
  useDismiss(open, [box], dismiss)

  /** Whether the press was the menu's own. */
  function onKey(press: KeyboardEvent): boolean {
    if (!open) return false
    if (press.key === 'Escape') {
      dismiss()
      // The room around it must not close as well.
      press.stopPropagation()
      return true
    }
    const count = matches.length
    if (count === 0) return false
    if (press.key === 'ArrowDown') move((highlighted + 1) % count)
    else if (press.key === 'ArrowUp') move((highlighted + count - 1) % count)
    else if (press.key === 'Tab' || (press.key === 'Enter' && !press.metaKey && !press.ctrlKey))
      pick(matches[highlighted]!)
    else return false
    return true
  }

  return { open, matches, highlighted, move, pick, onKey }
}
