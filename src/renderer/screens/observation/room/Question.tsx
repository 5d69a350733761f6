import { dayLabel } from '@quorvane/operating-contracts'
import { Link } from 'react-router'
import { nextCheckTime, observationFailure } from '../../../data/observations.model.ts'
import { sessionModelLabel } from '../../../data/session-models.ts'
import styles from './room.module.css'
import type { ObservationRoomState } from './use-room.ts'

export function Question({ room: { record, definition, ended } }: { room: ObservationRoomState }) {
  const { id, config, mission, nextCheckAt, sourceAvailable } = record
  const { status, decideBy, closingNote } = config.observation
  const { successCriteria } = definition.observation
  const failure = observationFailure(record)
  return (
    <section aria-label="Observation question" className={styles.question}>
      <p className={styles.facts}>
        {mission && <Link to={`/initiatives/${mission.id}`}>{mission.title}</Link>}
        <span>Next check: {nextCheckTime(nextCheckAt, config)}</span>
        {decideBy && <span>Decide by {dayLabel(decideBy)}</span>}
        <span>{sessionModelLabel(config.model)}</span>
        <span>{config.timezone}</span>
      </p>
      <details>
        <summary>Question and success criteria</summary>
        <p className={styles.words}>{definition.guidance}</p>
        {successCriteria && <p className={styles.words}>Success: {successCriteria}</p>}
      </details>
      {failure && (
        <p role="alert" className={styles.crit}>
          Latest check failed: {failure.errorMessage || 'The check could not finish.'}
        </p>
      )}
      {status === 'paused' && (
        <p className={styles.amb}>
          Monitoring is paused. Check now reads once without resuming the schedule.
        </p>
      )}
      {ended && (
        <p className={styles.words}>
          Ended{closingNote ? `: ${closingNote}` : '.'}
          {mission?.observing && mission.otherActiveObservations === 0 && (
            <>
              {' '}
              <Link to={`/initiatives/${mission.id}?review=initiative-verdict`} className={styles.link}>
                Record the Initiative's verdict
              </Link>
            </>
          )}
        </p>
      )}
      {!sourceAvailable && !ended && (
        <p className={styles.amb}>
          Measurement source unavailable.{' '}
          <Link to={`/observe/${id}/edit`} className={styles.link}>
            Review setup
          </Link>
          .
        </p>
      )}
    </section>
  )
}
