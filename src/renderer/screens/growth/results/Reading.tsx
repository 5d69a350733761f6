import type { PostReading } from '@quorvane/api-server'
import { metricLine } from './readings.ts'
import styles from './results.module.css'

/** A post's numbers at one moment. */
export function Reading({ reading }: { reading: Pick<PostReading, 'status' | 'metrics'> | null }) {
  const line = metricLine(reading)
  // Null means no reading was taken. An empty list is truthy, so it passes here and is caught by
  // the next check.
  if (!line) return <span className={styles.none}>—</span>
  if (!line.length) return <span className={styles.none}>Unavailable</span>
  return (
    <span className={styles.reading}>
      {line.map(({ label, value }) => (
        <span key={label}>
          <b>{value}</b> {label.toLowerCase()}
        </span>
      ))}
    </span>
  )
}
