import type { ObservationDetail } from '@quorvane/api-server'
import { useState } from 'react'
import { Link, useNavigate, useParams, useSearchParams } from 'react-router'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Room } from '../../components/layout/Room.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { useObservation } from '../../data/observations.data.ts'
import { CheckHistory } from './room/CheckHistory.tsx'
import { CheckLog } from './room/CheckLog.tsx'
import { EndForm } from './room/EndForm.tsx'
import { OverallFinding, PastCheckBanner } from './room/Finding.tsx'
import { Measures } from './room/MeasureCard.tsx'
import { Question } from './room/Question.tsx'
import { BACK, RoomBar } from './room/RoomBar.tsx'
import styles from './room/room.module.css'
import { useObservationRoom, useRequestedCheck } from './room/use-room.ts'

/** One observation; with `?check=` one of its past checks as it was saved. */
export function ObservationRoom() {
  const { id = '' } = useParams()
  const read = useObservation(id)
  const { data, loading, error, retry } = read
  if (data) return <OpenRoom key={`${read.workspaceSlug} ${id}`} read={read} record={data} />
  return (
    <Room bar={<TopBar back={BACK} title="Observation" />}>
      {loading ? (
        <LoadingIndicator label="Loading observation…" />
      ) : (
        <>
          <Failed error={`Observation couldn’t be loaded: ${error ?? 'Not found.'}`} retry={retry} />
          <Link to="/observe" className={styles.link}>
            All observations
          </Link>
        </>
      )}
    </Room>
  )
}

function OpenRoom({ read, record }: { read: ReturnType<typeof useObservation>; record: ObservationDetail }) {
  const [query] = useSearchParams()
  const navigate = useNavigate()
  const room = useObservationRoom(read, record, query.get('check') || null)
  const [isEnding, setIsEnding] = useState(false)
  useRequestedCheck(room)
  return (
    <Room
      bar={<RoomBar room={room} onEnd={() => setIsEnding(true)} />}
      stream={
        <div className={styles.body}>
          <div className={styles.column}>
            {room.failure && <Failed error={room.failure} />}
            {isEnding && !room.ended && <EndForm room={room} onClose={() => setIsEnding(false)} />}
            <Question room={room} />
            {room.historical && (
              <PastCheckBanner room={room} onReturn={() => navigate(`/observe/${record.id}`)} />
            )}
            <OverallFinding room={room} />
            <Measures room={room} />
            <CheckHistory room={room} />
            <CheckLog room={room} />
          </div>
        </div>
      }
    />
  )
}
