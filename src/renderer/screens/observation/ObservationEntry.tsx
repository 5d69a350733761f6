import type { Measure, ObservationCheck, ObservationReading, ObservationRecord } from '@quorvane/api-server'
import { Link } from 'react-router'
import { Chip } from '../../components/Chip.tsx'
import { Toned } from '../../components/Toned.tsx'
import {
  criterionText,
  criterionTone,
  criterionWord,
  findingTone,
  findingWord,
  nextCheckTime,
  observationFailure,
  observationTime,
} from '../../data/observations.model.ts'
import { displayCase } from '../../lib/display-case.ts'
import { MeasureReading } from './MeasureReading.tsx'
import styles from './Observe.module.css'
import { Verdict } from './Verdict.tsx'

export function ObservationEntry({ record }: { record: ObservationRecord }) {
  const { id, config, latestCheck, currentRun, nextCheckAt, readings, sourceAvailable, mission } = record
  const { status, measures } = config.observation
  const failure = observationFailure(record)
  return (
    <li className={styles.entry}>
      <div className={styles.head}>
        <h2>
          <Link to={`/observe/${id}`}>{config.name}</Link>
        </h2>
        <Verdict overall={latestCheck?.overall} />
        {currentRun && <Chip>{displayCase(currentRun.status)}</Chip>}
        <span className={styles.dim}>
          {measures.length} measures · {displayCase(status)}
        </span>
        <span className={styles.times}>
          {latestCheck ? `Last check ${observationTime(latestCheck.checkedAt)}` : 'No checks yet'} · Next
          check {nextCheckTime(nextCheckAt, config)}
        </span>
      </div>
      {latestCheck && (
        <p className={styles.finding}>
          {latestCheck.headline || latestCheck.nextAction || latestCheck.summary}
        </p>
      )}
      {readings.length > 0 && (
        <ul className={styles.tiles}>
          {readings.map(reading => (
            <ReadingTile
              key={reading.measureId}
              reading={reading}
              measure={measures.find(one => one.id === reading.measureId)}
              check={latestCheck}
            />
          ))}
        </ul>
      )}
      {failure && (
        <p role="alert" className={styles.failure}>
          Latest check failed: {failure.errorMessage || 'The check could not finish.'} Any finding above is
          from an earlier check.
        </p>
      )}
      {!sourceAvailable && <p className={styles.unavailable}>Measurement source unavailable.</p>}
      {mission && (
        <Link to={`/initiatives/${mission.id}`} className={styles.mission}>
          {mission.title}
        </Link>
      )}
    </li>
  )
}

function ReadingTile({
  reading,
  measure,
  check,
}: {
  reading: ObservationReading
  measure: Measure | undefined
  check: ObservationCheck | null
}) {
  const hasTarget = measure && measure.criterion.kind !== 'none'
  const status = hasTarget ? check?.criteria.find(one => one.measureId === measure.id)?.status : undefined
  const isSettled = status && status !== 'unresolved'
  return (
    <li className={styles.tile}>
      <h3 title={measure?.label}>{measure?.label ?? 'Measure'}</h3>
      <MeasureReading reading={reading} compact />
      <p className={styles.word}>
        {isSettled ? (
          <Toned tone={criterionTone(status, measure!.role)}>{criterionWord(status, measure!.role)}</Toned>
        ) : (
          <Toned tone={findingTone(reading.state)}>{findingWord(reading.state)}</Toned>
        )}
      </p>
      {hasTarget && <p className={styles.dim}>{criterionText(measure, reading.definition)}</p>}
    </li>
  )
}
