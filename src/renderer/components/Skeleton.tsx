import type { CSSProperties } from 'react'
import styles from './Skeleton.module.css'

const WIDTHS = [62, 44, 71, 52, 38, 66, 48, 57]

export interface SkeletonProps {
  /** Said to assistive reading, as "Loading cases…". */
  label?: string
  rows?: number
}

/** The final layout without its words. Like every sign of waiting it stays unseen for its first moment. */
export function Skeleton({ label = 'Loading…', rows = 5 }: SkeletonProps) {
  return (
    <div role="status" className={styles.skeleton}>
      <span className="only-read-aloud">{label}</span>
      {Array.from({ length: rows }, (_, row) => (
        <div key={row} aria-hidden="true" style={{ '--words': `${WIDTHS[row % 8]}%` } as CSSProperties}>
          <span />
          <span />
        </div>
      ))}
    </div>
  )
}
