import type { ReactNode } from 'react'
import { ProductMark } from '../components/ProductMark.tsx'
import styles from './GatePage.module.css'

/** The full-window page that stands in place of the application. */
export function GatePage({ children, ...panel }: { children: ReactNode; role?: 'alert' }) {
  return (
    <main className={styles.page}>
      <section {...panel} className={styles.panel}>
        {children}
      </section>
    </main>
  )
}

export function Brand({ note }: { note?: string }) {
  return (
    <p className={styles.brand}>
      <ProductMark size={24} />
      <span>
        Quorvane
        {note && <span className={styles.note}>{note}</span>}
      </span>
    </p>
  )
}
