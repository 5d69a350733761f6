import type { ObservationRun } from '@quorvane/api-server'
import { type Ref, useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { useNewsPlace } from '../../../components/news-place.ts'
import { RoomComposer } from '../../../conversation/composer/RoomComposer.tsx'
import { useRoomSending } from '../../../conversation/composer/room-sending.ts'
import { useComposerDraft } from '../../../conversation/drafts/composer-draft.ts'
import { RunStatus } from '../../../conversation/status/RunStatus.tsx'
import { SavedWords } from '../../../conversation/transcript/SavedWords.tsx'
import { observationTime } from '../../../data/observations.model.ts'
import styles from './room.module.css'
import type { ObservationRoomState } from './use-room.ts'

/** What the agent said at each check, and the way to ask about it. */
export function CheckLog({ room }: { room: ObservationRoomState }) {
  const { record, historical, requested, working, ended } = room
  const [open, setOpen] = useState(false)
  // Opened by a check it stays open afterwards.
  if (working && !open) setOpen(true)
  const isOpen = open || historical
  // Home also leads to a question that failed.
  const check = room.runs.find(run => run.id === requested)?.about ?? requested
  const runs = historical ? room.runs.filter(run => (run.about ?? run.id) === check) : room.runs
  const newsPlace = useNewsPlace()
  // What a check finds stands on top of the page, also where it came later; an answer only here.
  const newest = historical ? null : runs.findLast(run => run.about || run.status !== 'Completed')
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
        {room.hasMore && !historical && (
          <Button
            size="small"
            busy={room.loadingMore}
            busyLabel="Loading earlier runs…"
            onClick={() => room.act(room.loadMore)}
          >
            Load earlier runs
          </Button>
        )}
        <div role="log" aria-live="polite" className={styles.log}>
          {runs.map(run => (
            <Run
              key={run.id}
              ref={run === newest && run.about ? newsPlace : null}
              run={run}
              question={record.config.guidance}
            />
          ))}
          {room.runs.length === 0 && <p className={styles.dim}>No checks have run yet.</p>}
        </div>
        {!ended && <Composer room={room} />}
      </details>
    </section>
  )
}

function Run({ run, question, ref }: { run: ObservationRun; question: string; ref: Ref<HTMLElement> }) {
  return (
    <article ref={ref} className={styles.run}>
      <p className={styles.facts}>
        <span>{observationTime(run.createdAt)}</span>
        <RunStatus status={run.status} />
      </p>
      <SavedWords run={run} agent="Observe" without={question} />
    </article>
  )
}

function Composer({ room }: { room: ObservationRoomState }) {
  const { record, requested, working, talkedAbout } = room
  const talk = JSON.stringify([record.id, requested ?? 'latest'])
  const draft = useComposerDraft('observation', talk)
  const run = record.currentRun ?? talkedAbout
  const { sending, error, canSend, send } = useRoomSending({
    draft,
    conversationId: talk,
    deliver: message => room.send(run!.id, message),
    halt: room.stop,
    blocked: !run || room.stopping,
    fallbacks: { send: 'Your message could not be saved.', stop: 'The check could not be stopped.' },
  })
  return (
    <div className={styles.composer}>
      <p role="status" className={styles.dim}>
        {working ? record.currentRun?.transcript.activity : sending ? 'Applying your guidance…' : ''}
      </p>
      <RoomComposer
        bare
        label="Observation message"
        sendingLabel="Applying…"
        maxLength={12_000}
        placeholder={working ? 'Steer the current check…' : 'Ask about these findings…'}
        value={draft.value}
        onChange={draft.setValue}
        running={working}
        sending={sending}
        stopping={room.stopping}
        canSend={canSend && Boolean(run)}
        onSend={send}
        error={error}
        sendHint="⌘Enter to send"
      />
    </div>
  )
}
