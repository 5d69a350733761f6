import { Search } from 'lucide-react'
import { Dialog } from 'radix-ui'
import { type KeyboardEvent, useId, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useNavigate } from 'react-router'
import { Button } from '../components/Button.tsx'
import { useFocusReturn } from '../components/focus-return.ts'
import { useGradualLength } from '../components/gradual-length.ts'
import { useMissions } from '../data/mission-board.data.ts'
import styles from './CommandPalette.module.css'
import { useCommandCenterStatus } from './command-center.data.ts'
import { matchEntries, NEW_INITIATIVE, paletteEntries } from './palette-entries.ts'

const PURPOSE = 'Go to a screen or Initiative'

/** Goes anywhere by name. It exists only while open, so that each opening starts empty. */
export function CommandPalette({ onClose }: { onClose(): void }) {
  const missions = useMissions()
  const pending = useCommandCenterStatus().pendingApprovals
  const entries = useMemo(() => paletteEntries(missions, pending), [missions, pending])
  const [query, setQuery] = useState('')
  // Where the arrows have been moved to; null while Enter opens the first match.
  const [moved, setMoved] = useState<number | null>(null)
  const navigate = useNavigate()
  const returnFocus = useFocusReturn()
  const list = useRef<HTMLDivElement>(null)
  const id = useId()

  const matches = useMemo(() => matchEntries(entries, query), [entries, query])
  const drawn = useGradualLength(matches.length)
  const chosen = Math.min(moved ?? 0, matches.length - 1)
  const highlighted = query.trim() || moved !== null ? chosen : -1

  useLayoutEffect(() => {
    if (moved !== null) list.current?.children[chosen]?.scrollIntoView({ block: 'nearest' })
  }, [moved, chosen])

  const go = (route: string) => {
    navigate(route)
    onClose()
  }
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter') go(matches[chosen]?.route ?? NEW_INITIATIVE)
    else if (event.key === 'ArrowDown') setMoved(Math.min(highlighted + 1, matches.length - 1))
    else if (event.key === 'ArrowUp') setMoved(Math.max(highlighted - 1, 0))
    else return
    event.preventDefault()
  }

  return (
    <Dialog.Root open onOpenChange={open => !open && onClose()}>
      <Dialog.Portal>
        <Dialog.Overlay className={styles.scrim} />
        <Dialog.Content
          className={styles.palette}
          aria-modal="true"
          aria-describedby={undefined}
          onCloseAutoFocus={returnFocus}
        >
          <Dialog.Title className="only-read-aloud">Go to</Dialog.Title>
          <div className={styles.field}>
            <Search size={16} aria-hidden="true" />
            <input
              role="combobox"
              aria-label={PURPOSE}
              placeholder={PURPOSE}
              aria-expanded={matches.length > 0}
              aria-controls={matches.length > 0 ? id : undefined}
              aria-activedescendant={highlighted < 0 ? undefined : `${id}-${highlighted}`}
              autoComplete="off"
              spellCheck={false}
              value={query}
              onChange={event => {
                setQuery(event.target.value)
                setMoved(null)
              }}
              onKeyDown={onKeyDown}
            />
          </div>
          {matches.length > 0 ? (
            <div ref={list} id={id} role="listbox" aria-label="Matches" className={styles.list}>
              {matches.slice(0, drawn).map((entry, index) => (
                // The field keeps the focus and hears the keys.
                // biome-ignore lint/a11y/useKeyWithClickEvents: see above
                // biome-ignore lint/a11y/useFocusableInteractive: see above
                <div
                  key={entry.route}
                  id={`${id}-${index}`}
                  role="option"
                  aria-selected={index === highlighted}
                  className={styles.entry}
                  onClick={() => go(entry.route)}
                >
                  <span className={styles.label}>{entry.label}</span>
                  <span className={styles.hint}>{entry.hint}</span>
                </div>
              ))}
            </div>
          ) : (
            <div className={styles.nothing}>
              <p>Nothing is called “{query.trim()}”.</p>
              <Button onClick={() => go(NEW_INITIATIVE)}>New Initiative</Button>
            </div>
          )}
        </Dialog.Content>
      </Dialog.Portal>
    </Dialog.Root>
  )
}
