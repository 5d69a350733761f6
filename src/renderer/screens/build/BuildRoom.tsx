import { useRef, useState } from 'react'
import { Button } from '../../components/Button.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Room } from '../../components/layout/Room.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { Empty, Failed } from '../../components/ReadState.tsx'
import { ConversationGoals } from '../../conversation/goals/ConversationGoals.tsx'
import { RunStatus } from '../../conversation/status/RunStatus.tsx'
import { WorkingPill } from '../../conversation/status/Working.tsx'
import type { StreamHandle } from '../../conversation/stream/Stream.tsx'
import { BuildTranscript } from '../../conversation/transcript/BuildTranscript.tsx'
import { TurnFailureRow } from '../../conversation/transcript/TurnFailureRow.tsx'
import { hasEnded } from '../../data/builds.model.ts'
import { BuildDock } from './BuildDock.tsx'
import { useBuildRoom } from './build-room.ts'
import { OtherFolder } from './OtherFolder.tsx'
import { SessionSettings } from './SessionSettings.tsx'
import { WorkingDiff } from './WorkingDiff.tsx'

export function BuildRoom({ sessionId }: { sessionId: string }) {
  const stream = useRef<StreamHandle>(null)
  const room = useBuildRoom(sessionId, () => stream.current?.toEnd())
  const { session, isRunning } = room
  const [inSettings, setInSettings] = useState(false)
  if (!session)
    return (
      <Room bar={<TopBar back={{ to: '/build', label: 'Back to builds' }} title="Build" />}>
        {room.readError ? (
          <Failed error={room.readError} retry={room.retry} />
        ) : room.loading ? (
          <LoadingIndicator label="Loading build…" />
        ) : (
          <Empty>Build not found</Empty>
        )}
      </Room>
    )
  const completed = hasEnded(session)
  const busy = room.sending || room.stopping || room.completing
  return (
    <Room
      bar={
        <>
          <TopBar
            back={{ to: completed ? '/build?view=completed' : '/build', label: 'Back to builds' }}
            title={session.title}
            right={
              <>
                <ConversationGoals key={sessionId} missionId={sessionId} />
                <SessionSettings
                  session={session}
                  completing={busy || isRunning}
                  onComplete={room.toggleCompleted}
                  onOpenChange={setInSettings}
                />
              </>
            }
          >
            {isRunning ? <WorkingPill /> : <RunStatus status={session.status} />}
            {/* The settings offer it, too. */}
            {!isRunning && session.status === 'READY_FOR_REVIEW' && !inSettings && (
              <Button size="small" disabled={busy} onClick={room.toggleCompleted}>
                Mark complete
              </Button>
            )}
          </TopBar>
          {room.completionError && <Failed error={room.completionError} />}
          {/* What was read stays, and so do the words and files in the composer. */}
          {room.readError && <Failed error={room.readError} retry={room.retry} />}
        </>
      }
      stream={
        <BuildTranscript
          ref={stream}
          place={`build ${sessionId}`}
          transcript={session.transcript}
          running={isRunning}
          begun={session.runStatus !== null}
          waitsFor={session.waitsFor}
          after={
            <>
              {session.runFailure && !isRunning && (
                <TurnFailureRow
                  failure={session.runFailure}
                  retryLabel="Send again"
                  retrying={room.sending}
                  onRetry={room.resendLast}
                />
              )}
              {session.runFailure?.needsFolder && !isRunning && <OtherFolder room={room} session={session} />}
              {session.diff && <WorkingDiff diff={session.diff} />}
            </>
          }
        />
      }
      foot={<BuildDock room={room} session={session} />}
    />
  )
}
