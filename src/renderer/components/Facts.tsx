import type { ReactNode } from 'react'
import styles from './text.module.css'

/** What something consists of: labels in a column of their own, above their values where it is narrow. */
export const Facts = ({ children }: { children: ReactNode }) => <dl className={styles.facts}>{children}</dl>

export const Fact = ({ label, children }: { label: string; children: ReactNode }) => (
  <div>
    <dt>{label}</dt>
    <dd>{children}</dd>
  </div>
)
