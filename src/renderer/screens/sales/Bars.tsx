import { Empty } from '../../components/ReadState.tsx'
import styles from './Insights.module.css'

export interface Bar {
  label: string
  /** From 0 to 1. */
  share: number
  value: string
  note?: string
}

export const Bars = ({ rows, empty }: { rows: readonly Bar[]; empty: string }) =>
  rows.length === 0 ? (
    <Empty>{empty}</Empty>
  ) : (
    <ul className={styles.bars}>
      {rows.map(({ label, share, value, note }, at) => (
        // Two reasons may have the same name.
        <li key={at} title={`${label}: ${value}${note ? ` (${note})` : ''}`}>
          <span className={styles.barLabel}>{label}</span>
          <span className={styles.track}>
            <span style={{ width: `${Math.min(1, Math.max(0, share)) * 100}%` }} />
          </span>
          <span className={styles.figure}>
            {value} {note && <span>{note}</span>}
          </span>
        </li>
      ))}
    </ul>
  )
