import { type ReactNode, useId } from 'react'
import styles from './text.module.css'

export function Section({
  label,
  right,
  children,
}: {
  label: ReactNode
  right?: ReactNode
  children?: ReactNode
}) {
  const heading = useId()
  return (
    <section aria-labelledby={heading} className={styles.section}>
      <div className={styles.sectionHead}>
        <h2 id={heading} className={styles.label}>
          {label}
        </h2>
        {right && <div className={styles.right}>{right}</div>}
      </div>
      {children}
    </section>
  )
}
