import { useRef } from 'react'
import { useParams } from 'react-router'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { Room } from '../../../components/layout/Room.tsx'
import { TopBar } from '../../../components/layout/TopBar.tsx'
import { Empty, Failed } from '../../../components/ReadState.tsx'
import type { StreamHandle } from '../../../conversation/stream/Stream.tsx'
import { useMission } from '../../../data/initiatives.data.ts'
import { InitiativeRoom } from './InitiativeRoom.tsx'
import { ComposingProvider } from './in-room.ts'
import { useRoomComposing } from './room-composing.ts'

/** The room of an initiative, a company discussion or the setup conversation. */
export function MissionRoom() {
  const { missionId = '' } = useParams()
  const stream = useRef<StreamHandle>(null)
  const { mission, loading, error, retry } = useMission(missionId)
  const composing = useRoomComposing(missionId, mission, () => stream.current?.toEnd())
  if (mission)
    return (
      // Nothing that was open, typed into a form or failed in one room is there in the next.
      <ComposingProvider value={{ ...composing, readError: error, reread: retry }}>
        <InitiativeRoom key={missionId} mission={mission} streamRef={stream} />
      </ComposingProvider>
    )
  return (
    <Room bar={<TopBar back={{ to: '/initiatives', label: 'Back to initiatives' }} title="Initiative" />}>
      {error ? (
        <Failed error={error} retry={retry} />
      ) : loading ? (
        <LoadingIndicator label="Loading initiative…" />
      ) : (
        <Empty>Initiative not found</Empty>
      )}
    </Room>
  )
}
