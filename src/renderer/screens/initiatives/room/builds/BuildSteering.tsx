import type { EffortLevel } from '@quorvane/api-server'
import { useRef } from 'react'
import { Button } from '../../../../components/Button.tsx'
import { ComposerTextarea } from '../../../../components/ComposerTextarea.tsx'
import { MESSAGE_FIELD } from '../../../../conversation/composer/message-field.ts'
import { QueuedMessages } from '../../../../conversation/composer/QueuedMessages.tsx'
import { useComposerDraft } from '../../../../conversation/drafts/composer-draft.ts'
import { EffortPicker } from '../../../../conversation/pickers/EffortPicker.tsx'
import { sessionLevels } from '../../../../conversation/pickers/session-selection.ts'
import { useWithPicked } from '../../../../conversation/prompts/prompt-answer.ts'
import { RunPrompts } from '../../../../conversation/prompts/RunPrompts.tsx'
import { useBuildActions } from '../../../../data/builds.data.ts'
import type { BuildDetail } from '../../../../data/builds.model.ts'
import { isUnderWay } from '../../../../data/conversation.model.ts'
import { useDecisionQueue } from '../../../../data/decisions.data.ts'
import { useFailure } from '../../../../data/drafts/late-failure.ts'
import { failureMessage } from '../../../../lib/errors.ts'
import { PlanChanges } from '../../../decisions/embed.ts'
import styles from './builds.module.css'

/** What a Build waits for, and its composer: the draft is the one of the Build's own room. */
export function BuildSteering({ buildId, session }: { buildId: string; session: BuildDetail | null }) {
  const actions = useBuildActions()
  const draft = useComposerDraft('build', buildId)
  const [error, setError] = useFailure(`build ${buildId}`)
  const withPicked = useWithPicked(session?.pendingPrompts)
  const busy = useRef(false)
  const running = session !== null && isUnderWay(session)

  async function attempt(work: () => Promise<unknown>, fallback: string) {
    setError(null)
    try {
      await work()
    } catch (cause) {
      setError(failureMessage(cause, fallback))
    }
  }
  async function send() {
    const text = draft.value.trim()
    // A second press may come before React has drawn the first.
    if (!text || busy.current) return
    busy.current = true
    const snapshot = draft.capture()
    await attempt(async () => {
      await withPicked(text, words => actions.send(buildId, words))
      snapshot.clearIfUnchanged()
    }, 'Send failed')
    busy.current = false
  }
  const chooseEffort = (effort: EffortLevel | null) =>
    attempt(() => actions.setEffort(buildId, effort), 'The effort could not be changed.')

  return (
    <div className={styles.steering}>
      {session && <Waiting session={session} />}
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
      {session && (
        <QueuedMessages
          queued={session.queued}
          onWithdraw={id => attempt(() => actions.withdraw(buildId, id), 'Remove failed')}
          withdrawing={actions.withdrawing}
        />
      )}
      <div className={styles.composer}>
        <ComposerTextarea
          {...MESSAGE_FIELD}
          aria-label="Message the Build"
          placeholder={running ? 'Steer this Build…' : 'Continue this Build…'}
          value={draft.value}
          onChange={event => draft.setValue(event.target.value)}
        />
        {session && (
          <EffortPicker
            levels={sessionLevels(session.engine, session.engineOptions.model)}
            effort={session.engineOptions.effort}
            onChange={chooseEffort}
            disabled={actions.sending}
          />
        )}
        {running && (
          <Button
            disabled={actions.stopping}
            onClick={() => attempt(async () => draft.takeBack(await actions.stop(buildId)), 'Stop failed')}
          >
            Stop
          </Button>
        )}
        <Button variant="primary" disabled={!draft.value.trim()} busy={actions.sending} onClick={send}>
          {running ? 'Steer' : 'Send'}
        </Button>
      </div>
    </div>
  )
}

function Waiting({ session }: { session: BuildDetail }) {
  const queue = useDecisionQueue(`build ${session.id}`)
  const changes = queue.all.filter(item => item.missionId === session.initiative?.id)
  return (
    <div className={styles.waiting}>
      <PlanChanges items={changes} queue={queue} />
      {queue.error && (
        <p role="alert" className={styles.error}>
          {queue.error}
        </p>
      )}
      <RunPrompts prompts={session.pendingPrompts} />
    </div>
  )
}
