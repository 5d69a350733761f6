import type { ReactNode } from 'react'
import styles from './Settings.module.css'

/** One row of a settings list: what it is about on the left, its controls on the right. */
export function Choice({
  label,
  note,
  failure,
  children,
}: {
  label: string
  note?: string
  failure?: string | null
  children?: ReactNode
}) {
  return (
    <li>
      <div>
        {label}
        {note && <p className={styles.note}>{note}</p>}
        {failure && (
          <p className={styles.failure} role="alert">
            {failure}
          </p>
        )}
      </div>
      {children && <div className={styles.controls}>{children}</div>}
    </li>
  )
}
