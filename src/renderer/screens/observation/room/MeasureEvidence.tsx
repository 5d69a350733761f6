import type { Measure } from '@quorvane/api-server'
import { insightPeriodLabel } from '@quorvane/operating-contracts'
import { Link } from 'react-router'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { useInsightSnapshot } from '../../../data/insights.data.ts'
import { InsightMetric } from '../metrics/InsightMetric.tsx'
import styles from './room.module.css'

/** A saved measurement that a past check cited. */
export function MeasureEvidence({ snapshotId, measure }: { snapshotId: string; measure: Measure }) {
  const { data: snapshot, loading, error } = useInsightSnapshot(snapshotId)
  if (loading) return <LoadingIndicator compact label="Loading saved measurement…" />
  if (error) return <p className={styles.crit}>Saved evidence could not be loaded: {error}</p>
  const definition = snapshot?.definitions.find(one => one.id === measure.metricId)
  if (!snapshot || !definition) return null
  const { period } = snapshot.query
  return (
    <div className={styles.cited}>
      <p className={styles.dim}>
        {snapshot.source.label} · {insightPeriodLabel(period)} · {period.timezone}
      </p>
      <InsightMetric
        definition={definition}
        reading={snapshot.result.readings.find(one => one.metricId === measure.metricId)}
        period={period}
      />
      <Link to={`/insights?snapshot=${snapshotId}`} className={styles.link}>
        Open this saved measurement
      </Link>
    </div>
  )
}
