import type { ReactNode } from 'react'
import styles from './text.module.css'

/** An interruption the founder must know about; never decoration. */
export function Exception({ children }: { children: ReactNode }) {
  return (
    <div className={styles.exception}>
      <b aria-hidden="true">!</b>
      <div>{children}</div>
    </div>
  )
}
