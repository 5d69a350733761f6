import type { SalesTalk } from '@quorvane/api-server'
import { useState } from 'react'
import { Failed } from '../../components/ReadState.tsx'
import { RoomComposer } from '../../conversation/composer/RoomComposer.tsx'
import { useRoomSending } from '../../conversation/composer/room-sending.ts'
import { useComposerDraft } from '../../conversation/drafts/composer-draft.ts'
import { EffortPicker } from '../../conversation/pickers/EffortPicker.tsx'
import { SessionModelPicker } from '../../conversation/pickers/ModelPicker.tsx'
import { type SessionSelection, sessionLevels } from '../../conversation/pickers/session-selection.ts'
import { PromptsTold } from '../../conversation/prompts/PromptsTold.tsx'
import { useWithPicked } from '../../conversation/prompts/prompt-answer.ts'
import { RunPrompts } from '../../conversation/prompts/RunPrompts.tsx'
import { BuildTranscript } from '../../conversation/transcript/BuildTranscript.tsx'
import { mapRunPrompt } from '../../data/run-prompt.model.ts'
import { useEverydayAgent } from '../../data/runtimes.data.ts'
import { useSalesAgent } from '../../data/sales.data.ts'
import { salesRunActive } from '../../data/sales.model.ts'
import { formatDateTime } from '../../lib/dates.ts'
import styles from './Sales.module.css'

interface SalesAgentRoomProps {
  recordId: string
  talk: SalesTalk
  /** What the founder changed beside it and hasn't saved: the agent reads only what is saved. */
  saveEdits?: (() => Promise<unknown>) | undefined
  emptyText?: string
  placeholder?: string
}

/** The agent that the record was last worked on with, or the one for everyday work. */
export function useAgentOf(talk: SalesTalk | undefined): SessionSelection {
  const everyday = useEverydayAgent()
  return talk?.selection
    ? ({ ...talk.selection, effort: talk.selection.effort ?? undefined } as SessionSelection)
    : everyday
}

/** The talk with the sales agent about one record. */
export function SalesAgentRoom({
  recordId,
  talk,
  saveEdits,
  emptyText = 'Ask for cited research, qualification, discovery preparation, a proposal draft, or the next follow-up.',
  placeholder = 'Ask for research, a draft, or the next move…',
}: SalesAgentRoomProps) {
  const { runs } = talk
  const prompts = talk.prompts.map(mapRunPrompt)
  const withPicked = useWithPicked(prompts)
  const agent = useSalesAgent()
  const own = useAgentOf(talk)
  const draft = useComposerDraft('sales', recordId)
  // Until the founder chooses, and after each turn that ran with another one, the talk's own.
  const [chosen, setChosen] = useState<{ after: string | undefined; selection: SessionSelection } | null>(
    null,
  )
  const latest = runs.at(-1)
  const active = runs.findLast(salesRunActive)
  const selection = chosen && chosen.after === latest?.id ? chosen.selection : own
  const choose = (change: Partial<SessionSelection>) =>
    setChosen({ after: latest?.id, selection: { ...selection, ...change } })
  const said = runs.flatMap(run =>
    run.messages.map(({ role, text, at }, place) => ({
      id: `${run.id} ${place}`,
      who: role === 'user' ? 'You' : 'Sales agent',
      ai: role !== 'user',
      at: formatDateTime(at),
      text,
      tool: null,
      meta: null,
    })),
  )

  const room = useRoomSending({
    draft,
    conversationId: recordId,
    async deliver(message) {
      await saveEdits?.()
      await withPicked(message, words => agent.send({ recordId, message: words, ...selection }))
    },
    halt: async () => {
      const run = active ?? latest
      if (run) await agent.stop(recordId, run.id)
    },
    fallbacks: {
      send: 'The Sales agent could not start. Retry from this record.',
      stop: 'The Sales run could not be stopped. Retry from this record.',
    },
  })

  return (
    <aside aria-label="Sales agent room" className={styles.agent}>
      <h2 data-at-work={active ? '' : undefined}>
        <span role="status">{active ? 'Agent working' : 'Sales agent'}</span>
      </h2>
      {said.length === 0 && !active && !latest?.error ? (
        <p className={styles.nothing}>{emptyText}</p>
      ) : (
        <BuildTranscript
          transcript={said}
          running={false}
          place={`sales ${recordId}`}
          after={
            <>
              {active && (
                <p role="status" className={styles.dim}>
                  {active.activity || 'Working from the saved record…'}
                </p>
              )}
              {!active && latest?.error && <Failed error={latest.error} />}
            </>
          }
        />
      )}
      <RoomComposer
        narrow
        writesAhead
        label="Message Sales agent"
        sendName={active ? 'Steer Sales agent' : 'Send to Sales agent'}
        value={draft.value}
        onChange={draft.setValue}
        placeholder={active ? 'Add guidance to steer the current turn…' : placeholder}
        running={Boolean(active)}
        sending={room.sending}
        sendingLabel="Starting…"
        stopping={room.stopping}
        canSend={room.canSend}
        onSend={room.send}
        onStop={latest && room.stop}
        error={room.error}
        above={
          <>
            <PromptsTold key={recordId} count={prompts.length} atWork={Boolean(active)} />
            <RunPrompts prompts={prompts} />
          </>
        }
      >
        <SessionModelPicker
          size="sm"
          selection={selection}
          onChange={choose}
          disabled={room.sending || Boolean(active)}
        />
        <EffortPicker
          levels={sessionLevels(selection.engine, selection.model)}
          effort={selection.effort}
          onChange={effort => choose({ effort: effort ?? undefined })}
          disabled={room.sending || Boolean(active)}
        />
      </RoomComposer>
    </aside>
  )
}
