import type { SessionCommand } from '@quorvane/api-server'
import { useEffect, useRef } from 'react'
import styles from './RoomComposer.module.css'

export const optionId = (menuId: string, index: number) => `${menuId}-${index}`

export function SlashMenu({
  id,
  commands,
  highlighted,
  loading,
  unavailable,
  onHighlight,
  onPick,
}: {
  id: string
  /** Those that match what was typed. */
  commands: readonly SessionCommand[]
  highlighted: number
  loading: boolean
  unavailable: string | null
  onHighlight(index: number): void
  onPick(command: SessionCommand): void
}) {
  const current = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another row may have taken the highlight
  useEffect(() => {
    current.current?.scrollIntoView({ block: 'nearest' })
  }, [highlighted, commands])
  return (
    <div className={styles.menu}>
      {commands.length > 0 ? (
        <div id={id} role="listbox" aria-label="Commands" tabIndex={-1} className={styles.commands}>
          {commands.map((command, index) => (
            // The keys are the text field's, which keeps the focus.
            // biome-ignore lint/a11y/useKeyWithClickEvents: see above
            <div
              key={command.name}
              ref={index === highlighted ? current : undefined}
              id={optionId(id, index)}
              role="option"
              tabIndex={-1}
              aria-selected={index === highlighted}
              className={styles.command}
              onMouseDown={event => event.preventDefault()}
              onMouseMove={() => index !== highlighted && onHighlight(index)}
              onClick={() => onPick(command)}
            >
              <span className={styles.commandName}>/{command.name}</span>
              {command.argumentHint && <span className={styles.argument}>{command.argumentHint}</span>}
              <span className={styles.about}>{command.description}</span>
            </div>
          ))}
        </div>
      ) : (
        <p className={styles.note}>{loading ? 'Reading commands…' : 'No command matches.'}</p>
      )}
      {unavailable && <p className={styles.note}>{unavailable}</p>}
    </div>
  )
}
