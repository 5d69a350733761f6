import type { ObservationRun } from '@quorvane/api-server'
import { type FormEvent, useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { ComposerTextarea } from '../../../components/ComposerTextarea.tsx'
import { MarkdownLite } from '../../../components/markdown/Markdown.tsx'
import { isSendKey } from '../../../conversation/composer/send-key.ts'
import { useComposerDraft } from '../../../conversation/drafts/composer-draft.ts'
import { RunStatus } from '../../../conversation/status/RunStatus.tsx'
import { observationTime } from '../../../data/observations.model.ts'
import { failureMessage } from '../../../lib/errors.ts'
import styles from './room.module.css'
import type { ObservationRoomState } from './use-room.ts'

/** What the agent said at each check, and the way to ask about it. */
export function CheckLog({ room }: { room: ObservationRoomState }) {
  const { record, historical, requested, working, ended } = room
  const [open, setOpen] = useState(false)
  // Opened by a check it stays open afterwards.
  if (working && !open) setOpen(true)
  const isOpen = open || historical
  const runs = historical ? record.runs.filter(run => run.id === requested) : record.runs
  return (
    <section aria-label="Check log" className={styles.section}>
      <details
        open={isOpen}
        onToggle={event => {
          const next = event.currentTarget.open
          if (working || historical) event.currentTarget.open = true
          else setOpen(next)
        }}
      >
        <summary>
          <h2>Check log{working && ' · a check is running'}</h2>
        </summary>
        <p className={styles.dim}>
          Follow-ups answer from saved evidence. Ask for a new read to measure again.
        </p>
        <div role="log" aria-live="polite" className={styles.log}>
          {runs.map(run => (
            <Run key={run.id} run={run} question={record.config.guidance} />
          ))}
          {record.runs.length === 0 && <p className={styles.dim}>No checks have run yet.</p>}
        </div>
        {!ended && <Composer room={room} />}
      </details>
    </section>
  )
}

function Run({ run, question }: { run: ObservationRun; question: string }) {
  const { status, createdAt, errorMessage, transcript } = run
  const spoken = transcript.messages.filter(
    ({ role, text }) => role !== 'user' || text.trim() !== question.trim(),
  )
  return (
    <article className={styles.run}>
      <p className={styles.facts}>
        <span>{observationTime(createdAt)}</span>
        <RunStatus status={status} />
      </p>
      {spoken.map(({ role, text }, at) => (
        <div key={at}>
          <h3>{role === 'user' ? 'You' : 'Observe'}</h3>
          <MarkdownLite md={text} />
        </div>
      ))}
      {errorMessage && <p className={styles.crit}>{errorMessage}</p>}
      {!spoken.length && !errorMessage && <p className={styles.dim}>{transcript.activity}</p>}
    </article>
  )
}

function Composer({ room }: { room: ObservationRoomState }) {
  const { record, requested, working, sending, stopping, talkedAbout, setFailure } = room
  const draft = useComposerDraft('observation', JSON.stringify([record.id, requested ?? 'latest']))
  const message = draft.value.trim()
  const run = record.currentRun ?? talkedAbout
  const sendable = Boolean(message && run) && !sending && !stopping

  async function send() {
    if (!sendable) return
    const sent = draft.capture()
    setFailure(null)
    try {
      await room.send(run!.id, message)
      sent.clearIfUnchanged()
    } catch (cause) {
      setFailure(failureMessage(cause, 'Your message could not be saved.'))
    }
  }
  return (
    <form
      className={styles.composer}
      onSubmit={(event: FormEvent) => {
        event.preventDefault()
        void send()
      }}
    >
      <p role="status" className={styles.dim}>
        {working ? record.currentRun?.transcript.activity : sending ? 'Applying your guidance…' : ''}
      </p>
      <ComposerTextarea
        aria-label="Observation message"
        placeholder={working ? 'Steer the current check…' : 'Ask about these findings…'}
        maxLength={12_000}
        value={draft.value}
        onChange={event => draft.setValue(event.target.value)}
        onKeyDown={press => {
          if (!isSendKey(press)) return
          press.preventDefault()
          void send()
        }}
      />
      <div className={styles.actions}>
        <span className={styles.dim}>⌘Enter to send</span>
        <Button type="submit" disabled={!sendable} busy={sending} busyLabel="Applying…">
          {working ? 'Steer' : 'Send'}
        </Button>
      </div>
    </form>
  )
}
