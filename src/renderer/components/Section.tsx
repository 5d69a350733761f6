import { type ReactNode, useId } from 'react'
import styles from './text.module.css'

export function Section({
  label,
  name,
  right,
  children,
}: {
  label: ReactNode
  /** What the region is called where its heading is too short for that. */
  name?: string
  right?: ReactNode
  children?: ReactNode
}) {
  const heading = useId()
  return (
    <section {...(name ? { 'aria-label': name } : { 'aria-labelledby': heading })} className={styles.section}>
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
