import type { Measure } from '@quorvane/api-server'
import { Link } from 'react-router'
import { Button } from '../../../components/Button.tsx'
import { CheckField } from '../../../components/fields/choices.tsx'
import { Toned } from '../../../components/Toned.tsx'
import {
  criterionText,
  criterionTone,
  criterionWord,
  findingTone,
  findingWord,
  observationTime,
} from '../../../data/observations.model.ts'
import { displayCase } from '../../../lib/display-case.ts'
import { MeasureReading } from '../MeasureReading.tsx'
import { MeasureEvidence } from './MeasureEvidence.tsx'
import { MeasureSettings } from './MeasureSettings.tsx'
import { measureView } from './measure-view.ts'
import styles from './room.module.css'
import { type ObservationRoomState, windowLabel } from './use-room.ts'

export function Measures({ room }: { room: ObservationRoomState }) {
  return (
    <section aria-label="Measures" className={styles.section}>
      <h2>Measures</h2>
      <ul className={styles.measures}>
        {room.definition.observation.measures.map(measure => (
          <MeasureCard key={measure.id} measure={measure} room={room} />
        ))}
      </ul>
    </section>
  )
}

function MeasureCard({ measure, room }: { measure: Measure; room: ObservationRoomState }) {
  const { id, label, role, status, metricId } = measure
  const { historical, canCheck, ended, saving, selected, select, act } = room
  const view = measureView(measure, room)
  const { check, recorded, finding, sourceError, settled, reading, cadence, everyDays, state } = view
  const evidence = finding?.evidenceIds ?? []
  const setStatus = (status: Measure['status']) => {
    const { config } = room.record
    const measures = config.observation.measures.map(one => (one.id === id ? { ...one, status } : one))
    void act(() => room.save({ ...config, observation: { ...config.observation, measures } }))
  }
  return (
    <li className={styles.measure} aria-label={label}>
      <header>
        <div>
          <h3>{label}</h3>
          <span className={styles.dim}>
            {displayCase(role)} · {displayCase(status)}
          </span>
        </div>
        {!historical && canCheck && status === 'active' && (
          <CheckField
            label="Select"
            aria-label={`Check ${label}`}
            checked={selected.includes(id)}
            onChange={on => select(id, on)}
          />
        )}
      </header>
      {(settled || state || reading || historical) && (
        <p className={styles.word}>
          {settled ? (
            <Toned tone={criterionTone(settled, recorded.role)}>
              {criterionWord(settled, recorded.role)}
            </Toned>
          ) : (
            <Toned tone={findingTone(state)}>{findingWord(state)}</Toned>
          )}
        </p>
      )}
      {!historical ? (
        <MeasureReading reading={reading} />
      ) : evidence.length ? (
        evidence.map(snapshotId => (
          <MeasureEvidence key={snapshotId} snapshotId={snapshotId} measure={recorded} />
        ))
      ) : (
        <p className={styles.dim}>No reading cited</p>
      )}
      {recorded.criterion.kind !== 'none' && (
        <p className={styles.next}>{criterionText(recorded, reading?.definition)}</p>
      )}
      {sourceError && <p className={styles.crit}>{sourceError.message}</p>}
      {finding && <p className={styles.takeaway}>{finding.takeaway || finding.explanation}</p>}
      <p className={styles.dim}>
        Every {everyDays} {everyDays === 1 ? 'day' : 'days'} · {cadence.mode} · {windowLabel(measure)}
        {check && ` · checked ${observationTime(check.checkedAt)}`}
        {!metricId && ' · needs a measurement source'}
      </p>
      <details>
        <summary>Settings and evidence</summary>
        <MeasureSettings measure={measure} view={view} room={room} />
        {reading?.snapshotId && !historical && (
          <Link to={`/insights?snapshot=${reading.snapshotId}`} className={styles.link}>
            Open this saved measurement
          </Link>
        )}
      </details>
      {!historical && !ended && status !== 'ended' && (
        <footer className={styles.actions}>
          <Button
            size="small"
            variant="quiet"
            aria-label={`${status === 'active' ? 'Pause' : 'Resume'} measure ${label}`}
            disabled={saving}
            onClick={() => setStatus(status === 'active' ? 'paused' : 'active')}
          >
            {status === 'active' ? 'Pause measure' : 'Resume measure'}
          </Button>
          <Button
            size="small"
            variant="quiet"
            aria-label={`End measure ${label}`}
            disabled={saving}
            onClick={() => setStatus('ended')}
          >
            End measure
          </Button>
        </footer>
      )}
    </li>
  )
}
