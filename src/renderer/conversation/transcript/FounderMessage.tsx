import type { ReactNode } from 'react'
import styles from './transcript.module.css'

export const FounderMessage = ({
  at,
  children,
}: {
  /** A time, or "Sending…" until the server has it. */
  at?: string | undefined
  children: ReactNode
}) => (
  <div className={styles.founder}>
    <div className={styles.bubble}>
      <span className="only-read-aloud">You:</span>
      {children}
    </div>
    {at && <span className={styles.at}>{at}</span>}
  </div>
)
