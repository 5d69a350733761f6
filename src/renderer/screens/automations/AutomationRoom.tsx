import { useLayoutEffect, useRef } from 'react'
import { Link, useNavigate, useParams } from 'react-router'
import { Button, LinkButton } from '../../components/Button.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Room } from '../../components/layout/Room.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { useNewsPlace } from '../../components/news-place.ts'
import { Failed } from '../../components/ReadState.tsx'
import { RoomComposer } from '../../conversation/composer/RoomComposer.tsx'
import { useRoomSending } from '../../conversation/composer/room-sending.ts'
import { useComposerDraft } from '../../conversation/drafts/composer-draft.ts'
import { PromptsTold } from '../../conversation/prompts/PromptsTold.tsx'
import { useWithPicked } from '../../conversation/prompts/prompt-answer.ts'
import { RunPrompts } from '../../conversation/prompts/RunPrompts.tsx'
import { useAutomationConversation } from '../../data/automations.data.ts'
import { mapRunPrompt } from '../../data/run-prompt.model.ts'
import { sessionAgentLabel, sessionModelLabel } from '../../data/session-models.ts'
import { useScope } from '../../lib/scope.ts'
import styles from './AutomationRoom.module.css'
import { isActive, RunTurn } from './RunTurn.tsx'

const BACK = { to: '/automations', label: 'Automations' }
const NEAR_END = 80

export function AutomationRoom() {
  const { runId = '' } = useParams()
  const room = useAutomationConversation(runId)
  if (room.data)
    return <OpenRoom key={room.data.runs[0]?.id} runId={runId} room={room} conversation={room.data} />
  return (
    <Room bar={<TopBar back={BACK} title="Automation run" />}>
      {room.loading ? (
        <LoadingIndicator label="Loading automation run…" />
      ) : (
        <>
          <Failed
            error={`This automation run couldn’t be loaded${room.error ? `: ${room.error}` : '.'}`}
            retry={room.retry}
          />
          <Link to="/automations" className={styles.link}>
            All automations
          </Link>
        </>
      )}
    </Room>
  )
}

type Reading = ReturnType<typeof useAutomationConversation>

function OpenRoom({
  runId,
  room: { reply, cancel },
  conversation: { automation, conversationId, caseId, prompts: asked, runs },
}: {
  runId: string
  room: Reading
  conversation: NonNullable<Reading['data']>
}) {
  const { name, engine, model } = automation.config
  const talk = conversationId ?? runs[0]?.id ?? runId
  const draft = useComposerDraft('automation', talk)
  const prompts = asked.map(mapRunPrompt)
  const withPicked = useWithPicked(prompts)
  const navigate = useNavigate()
  const isHere = useScope()
  const active = runs.findLast(isActive)
  const isWaiting = active?.status === 'Waiting'
  const { log, follow, onScroll } = useFollowing(`${runs.length} ${runs.at(-1)?.transcript.messages.length}`)
  const newsPlace = useNewsPlace(follow)
  const { sending, stopping, error, canSend, send, stop } = useRoomSending({
    draft,
    conversationId: talk,
    async deliver(message) {
      const stillHere = isHere()
      const taken = await withPicked(message, reply)
      if (!stillHere()) return
      follow()
      if (taken.runId !== runId) navigate(`/automations/runs/${taken.runId}`, { replace: true })
    },
    halt: () => cancel(active?.id ?? runId),
    fallbacks: { send: 'The follow-up could not be saved.', stop: 'The run could not be stopped.' },
  })

  return (
    <Room
      bar={
        <TopBar
          back={BACK}
          title={name}
          right={
            <>
              {caseId && (
                <LinkButton variant="primary" to={`/operations/cases/${caseId}`}>
                  Review case & drafts →
                </LinkButton>
              )}
              {(active || sending) && (
                <Button busy={stopping} busyLabel="Stopping…" onClick={stop}>
                  Stop
                </Button>
              )}
            </>
          }
        >
          <span className={styles.dim}>
            {sessionAgentLabel(engine)} · {sessionModelLabel(model)}
          </span>
        </TopBar>
      }
      stream={
        <div
          ref={log}
          role="log"
          aria-label="Automation run"
          // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must scroll by keyboard
          tabIndex={0}
          className={styles.log}
          onScroll={onScroll}
        >
          {runs.map((run, index) => (
            <RunTurn key={run.id} run={run} number={index + 1} />
          ))}
          <div ref={newsPlace} />
        </div>
      }
      foot={
        <div className={styles.foot}>
          <p className={styles.status} data-active={active ? '' : undefined}>
            {!active ? 'Run saved' : isWaiting ? 'Waiting for you' : active.transcript.activity}
          </p>
          <PromptsTold count={prompts.length} atWork={Boolean(active)} />
          <RunPrompts prompts={prompts} />
          <RoomComposer
            bare
            label="Follow up on this automation"
            sendLabel="Send follow-up"
            sendingLabel="Starting…"
            maxLength={12_000}
            placeholder={
              active ? 'Add guidance to steer the current turn…' : 'Ask a follow-up about this saved run…'
            }
            value={draft.value}
            onChange={draft.setValue}
            running={Boolean(active)}
            sending={sending}
            stopping={stopping}
            canSend={canSend}
            onSend={send}
            error={error}
          />
        </div>
      }
    />
  )
}

/** Shows the end of the log as it grows, unless the founder reads further up. */
function useFollowing(length: string) {
  const log = useRef<HTMLDivElement>(null)
  const following = useRef(true)
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever came is the occasion
  useLayoutEffect(() => {
    if (following.current && log.current) log.current.scrollTop = log.current.scrollHeight
  }, [length])
  return {
    log,
    follow() {
      following.current = true
      if (log.current) log.current.scrollTop = log.current.scrollHeight
    },
    onScroll() {
      const { scrollHeight, scrollTop, clientHeight } = log.current!
      following.current = scrollHeight - scrollTop - clientHeight < NEAR_END
    },
  }
}
