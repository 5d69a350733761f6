import { isDiscussion } from '@quorvane/operating-contracts'
import type { Ref } from 'react'
import { Link } from 'react-router'
import { Button, LinkButton } from '../../../components/Button.tsx'
import { Notice } from '../../../components/Notice.tsx'
import { AttachButton } from '../../../conversation/attachments/AttachButton.tsx'
import { AttachmentStrip } from '../../../conversation/attachments/AttachmentStrip.tsx'
import { ConversationComposer } from '../../../conversation/composer/ConversationComposer.tsx'
import { DeviceOffer } from '../../../conversation/composer/DeviceOffer.tsx'
import { EffortPicker } from '../../../conversation/pickers/EffortPicker.tsx'
import { SessionModelPicker } from '../../../conversation/pickers/ModelPicker.tsx'
import { PromptsTold } from '../../../conversation/prompts/PromptsTold.tsx'
import { RunPrompts } from '../../../conversation/prompts/RunPrompts.tsx'
import { TurnFailureRow } from '../../../conversation/transcript/TurnFailureRow.tsx'
import { isUnderWay } from '../../../data/conversation.model.ts'
import type { MissionAuthor, MissionDetail } from '../../../data/initiative-room.model.ts'
import { useNativeRuntimes } from '../../../data/runtimes.data.ts'
import { engineRuntimeLine, mustInstall } from '../../../data/runtimes.model.ts'
import { RunningBuilds } from './builds/RunningBuilds.tsx'
import { useComposing, useInRoom } from './in-room.ts'
import styles from './room.module.css'

/** What an initiative that the founder began alone says to its first agent. */
const PLAN = 'Plan this initiative.'

function placeholderOf({ surface, pendingPrompts, awaitingFounder }: MissionDetail): string {
  const inDiscussion = isDiscussion(surface)
  if (pendingPrompts.length > 0)
    return inDiscussion
      ? 'Answer the prompt above to continue'
      : 'Open Needs attention to answer the pending prompt'
  if (inDiscussion) return 'Continue this discussion…'
  return awaitingFounder ? 'Reply to continue…' : 'Continue planning or steer this Initiative…'
}

/** Why the conversation's engine can't run now, if it can't. */
function useRuntimeLine(author: MissionAuthor | undefined) {
  const { data, loading, error, refetch } = useNativeRuntimes()
  if (!author) return null
  const line = engineRuntimeLine(data, author.engine, loading, error)
  if (line.ready) return null
  return {
    text: line.text,
    retry: line.retry ? () => refetch() : undefined,
    mustInstall: mustInstall(data, author.engine),
  }
}

/** The composer, and above it what the founder is to know before writing. */
export function RoomFoot({ inputRef, leads }: { inputRef: Ref<HTMLTextAreaElement>; leads: boolean }) {
  const { mission } = useInRoom()
  const room = useComposing()
  const { attachments, sending, stopping, readOnly } = room
  const runtime = useRuntimeLine(mission.author)
  const { author } = mission
  return (
    <ConversationComposer
      room={room}
      record={mission}
      inputRef={inputRef}
      leads={leads}
      placeholder={placeholderOf(mission)}
      readOnly={readOnly}
      disabledReason={runtime?.text ?? null}
      onRetryRuntime={runtime?.retry}
      mustInstall={runtime?.mustInstall}
      error={room.error}
      above={<AboveInput runtimeReady={!runtime} mustInstall={runtime?.mustInstall} />}
    >
      {author && (
        <>
          <SessionModelPicker
            size="sm"
            engine={author.engine}
            selection={author}
            onChange={({ model }) => room.chooseModel(model)}
            disabled={sending || readOnly}
          />
          <EffortPicker
            levels={room.levels}
            effort={author.effort}
            onChange={room.chooseEffort}
            disabled={sending || readOnly}
          />
        </>
      )}
      <AttachButton allowDocuments onFiles={attachments.addShots} disabled={stopping || readOnly} />
    </ConversationComposer>
  )
}

function AboveInput(props: { runtimeReady: boolean; mustInstall: boolean | undefined }) {
  const { runtimeReady, mustInstall } = props
  const { mission, openBuild } = useInRoom()
  const room = useComposing()
  const { attachments } = room
  const inDiscussion = isDiscussion(mission.surface)
  const waiting = room.sending || room.stopping || room.switchingDevice
  return (
    <>
      <PromptsTold key={mission.id} count={mission.pendingPrompts.length} atWork={isUnderWay(mission)} />
      {room.readOnly && (
        <p className={styles.note}>
          This discussion is archived.{' '}
          <Link to="/company/discussions" className={styles.link}>
            Restore it from Discussions
          </Link>{' '}
          to continue.
        </p>
      )}
      {mission.surface === 'company_setup' && mission.intakeCompletedAt && !mission.closed && (
        <Notice
          tone="ok"
          actions={
            <LinkButton variant="primary" size="small" to="/initiatives/new">
              Start an initiative
            </LinkButton>
          }
        >
          Setup is complete. Say what should happen next.
        </Notice>
      )}
      {!inDiscussion && !mission.runStatus && !mission.closed && mission.graph.length > 0 && (
        <Notice
          actions={
            <Button size="small" disabled={waiting || !runtimeReady} onClick={() => room.resend(PLAN)}>
              Let an agent plan it
            </Button>
          }
        >
          No agent has read this initiative yet.
        </Notice>
      )}
      {inDiscussion ? (
        mission.pendingPrompts.length > 0 && (
          <div className={styles.prompts}>
            <RunPrompts prompts={mission.pendingPrompts} />
          </div>
        )
      ) : (
        <RunningBuilds builds={mission.builds} onOpen={openBuild} />
      )}
      <DeviceOffer room={room} />
      {mission.latestFailure && mission.runStatus !== 'Running' && !room.readOnly && (
        <TurnFailureRow
          failure={mission.latestFailure}
          retryLabel="Continue"
          retrying={room.sending}
          disabled={mustInstall}
          onRetry={room.retryTurn}
        />
      )}
      <AttachmentStrip
        shots={attachments.shots}
        errors={attachments.errors}
        onRemove={attachments.removeShot}
      />
    </>
  )
}
