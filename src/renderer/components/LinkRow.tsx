import type { ReactNode } from 'react'
import { Link } from 'react-router'
import styles from './LinkRow.module.css'

/** One line of a list that leads somewhere: what it is, a quieter word about it, and its state at the end. */
export function LinkRow({
  to,
  title,
  detail,
  children,
}: {
  to: string
  title: string
  detail?: string | null
  children?: ReactNode
}) {
  return (
    <Link to={to} className={styles.row}>
      <span className={styles.title} title={title}>
        {title}
      </span>
      {detail && <span className={styles.detail}>{detail}</span>}
      <span className={styles.end}>{children}</span>
    </Link>
  )
}
