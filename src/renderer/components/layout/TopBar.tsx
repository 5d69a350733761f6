import { ArrowLeft } from 'lucide-react'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import styles from './TopBar.module.css'

export interface TopBarProps {
  /** Where the thing belongs, as {to: '/product', label: 'Back to Product'}. */
  back?: { to: string; label: string }
  title: string
  /** Beside the title: its stage, its save state. */
  children?: ReactNode
  /** Buttons at the end; the primary one last. */
  right?: ReactNode
}

/** Stays above a room or an editor while it scrolls. The title gives way first and keeps its whole text. */
export const TopBar = ({ back, title, children, right }: TopBarProps) => (
  <header className={styles.bar}>
    <div className={styles.start}>
      {back && (
        <Link to={back.to} aria-label={back.label} data-tooltip={back.label} className={styles.back}>
          <ArrowLeft size={16} aria-hidden="true" />
        </Link>
      )}
      <h1 title={title}>{title}</h1>
      {children}
    </div>
    {right && <div className={styles.right}>{right}</div>}
  </header>
)
