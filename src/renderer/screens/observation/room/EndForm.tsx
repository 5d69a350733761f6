import type { FormEvent } from 'react'
import { Button } from '../../../components/Button.tsx'
import { ComposerTextarea } from '../../../components/ComposerTextarea.tsx'
import { CheckField } from '../../../components/fields/choices.tsx'
import { useInlineForm } from '../../../components/inline-form.ts'
import { ownDrafts, useOwnDraft } from '../../../data/drafts/own-drafts.ts'
import styles from './room.module.css'
import type { ObservationRoomState } from './use-room.ts'

interface Ending {
  note: string
  /** The automations that end with it. */
  stop: string[]
}
const endings = ownDrafts<Ending>('qv:observation-end')

export function EndForm({ room, onClose }: { room: ObservationRoomState; onClose(): void }) {
  const draft = useOwnDraft(endings, room.record.id)
  const form = useInlineForm<HTMLFormElement>(onClose)
  const automations = room.record.mission?.automations.filter(one => one.enabled) ?? []
  const { note, stop: chosen } = draft.value ?? { note: '', stop: [] }
  // One may have ended since it was chosen.
  const stop = chosen.filter(id => automations.some(one => one.id === id))
  async function end(event: FormEvent) {
    event.preventDefault()
    if (!(await room.act(() => room.setStatus('ended', note, stop)))) return
    draft.clear()
    onClose()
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
        onChange={event => draft.write({ note: event.target.value, stop })}
      />
      {automations.map(({ id, name }) => (
        <CheckField
          key={id}
          label={`Also stop: ${name}`}
          checked={stop.includes(id)}
          onChange={on => draft.write({ note, stop: on ? [...stop, id] : stop.filter(one => one !== id) })}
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
