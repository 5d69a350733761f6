import type { ReactNode } from 'react'
import styles from './transcript.module.css'

export const AgentMessage = ({
  author,
  at,
  ofSystem = false,
  children,
}: {
  author: string
  at?: string | undefined
  /** Said by Quorvane itself, and quieter. */
  ofSystem?: boolean
  children: ReactNode
}) => (
  <div className={ofSystem ? styles.system : styles.reply}>
    <p className={styles.author}>
      <b>{author}</b>
      <span className={styles.at}>{at}</span>
    </p>
    {children}
  </div>
)
