import type { ReactNode } from 'react'
import styles from './text.module.css'

export function PageTitle({ title, sub, right }: { title: ReactNode; sub?: ReactNode; right?: ReactNode }) {
  return (
    <header className={styles.pageTitle}>
      <div>
        <h1 className={styles.title}>{title}</h1>
        {sub && <p className={styles.meta}>{sub}</p>}
      </div>
      {right && <div className={styles.right}>{right}</div>}
    </header>
  )
}
