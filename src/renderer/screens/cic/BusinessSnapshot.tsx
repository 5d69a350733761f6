import { Link } from 'react-router'
import { ReadState } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { useLatestReadings } from '../../data/insights.data.ts'
import { formatLatestReading, spanLabel } from '../../data/insights.model.ts'
import { formatDateTime } from '../../lib/dates.ts'
import styles from './Cic.module.css'

const SHOWN = 6

/** The company in six numbers. */
export function BusinessSnapshot() {
  const { readings, ...state } = useLatestReadings()
  return (
    <Section
      label="Business snapshot"
      right={
        <Link to="/insights" className={styles.all}>
          All metrics
        </Link>
      }
    >
      <ReadState
        {...state}
        empty={
          readings.length === 0 &&
          'No readings recorded yet. Capture measurements in Insights or let the Library record them.'
        }
      >
        <ul className={styles.readings}>
          {readings.slice(0, SHOWN).map(reading => (
            <li key={reading.id}>
              <span title={reading.metric}>{reading.metric}</span>
              <b>
                {formatLatestReading(reading)}
                <small>
                  {[spanLabel(reading.days), reading.isPartial && 'partial'].filter(Boolean).join(', ')}
                </small>
              </b>
              <span title={`${reading.source} · ${formatDateTime(reading.observedAt)}`}>
                {reading.source} · {formatDateTime(reading.observedAt)}
              </span>
            </li>
          ))}
        </ul>
      </ReadState>
    </Section>
  )
}
