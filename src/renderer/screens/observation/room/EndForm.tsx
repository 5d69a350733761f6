import type { FormEvent } from 'react'
import { Button } from '../../../components/Button.tsx'
import { ComposerTextarea } from '../../../components/ComposerTextarea.tsx'
import { CheckField } from '../../../components/fields/choices.tsx'
import { useInlineForm } from '../../../components/inline-form.ts'
import styles from './room.module.css'
import type { ObservationRoomState } from './use-room.ts'

export interface Ending {
  note: string
  stop: string[]
}

export function EndForm({
  room,
  ending: { note, stop },
  onChange,
  onClose,
}: {
  room: ObservationRoomState
  /** Kept by the room, so that "Keep observing" loses no words. */
  ending: Ending
  onChange(ending: Ending): void
  onClose(): void
}) {
  const form = useInlineForm<HTMLFormElement>(onClose)
  const automations = room.record.mission?.automations.filter(one => one.enabled) ?? []
  async function end(event: FormEvent) {
    event.preventDefault()
    if (await room.act(() => room.setStatus('ended', note, stop))) onClose()
  }
  return (
    <form ref={form} className={styles.end} onSubmit={end}>
      <h2>End this observation?</h2>
      <p>
        Current work stops and no further checks run. Definitions, measurements, and discussion stay
        available.
      </p>
      <ComposerTextarea
        aria-label="Closing note"
        placeholder="Optional conclusion or closing note"
        maxLength={12_000}
        value={note}
        onChange={event => onChange({ note: event.target.value, stop })}
      />
      {automations.map(({ id, name }) => (
        <CheckField
          key={id}
          label={`Also stop: ${name}`}
          checked={stop.includes(id)}
          onChange={on => onChange({ note, stop: on ? [...stop, id] : stop.filter(one => one !== id) })}
        />
      ))}
      <div className={styles.actions}>
        <Button onClick={onClose}>Keep observing</Button>
        <Button type="submit" variant="danger" disabled={room.changing}>
          End observation
        </Button>
      </div>
    </form>
  )
}
