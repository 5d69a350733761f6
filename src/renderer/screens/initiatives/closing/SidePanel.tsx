import { type ReactNode, useId } from 'react'
import { Link } from 'react-router'
import styles from './closing.module.css'

interface SidePanelProps {
  title: string
  /** Its accessible name, where the title alone says too little. */
  label?: string
  note?: string
  link: { to: string; label: string }
  children: ReactNode
}

/** A part of the drawer about records of another studio, with the way there. */
export function SidePanel({ title, label, note, link, children }: SidePanelProps) {
  const heading = useId()
  return (
    <section aria-label={label} aria-labelledby={label ? undefined : heading} className={styles.panel}>
      <header className={styles.head}>
        <div>
          <h3 id={heading}>{title}</h3>
          {note && <p className={styles.label}>{note}</p>}
        </div>
        <Link to={link.to} className={styles.link}>
          {link.label}
        </Link>
      </header>
      {children}
    </section>
  )
}

/** One of its records: what it is, beneath that how it goes, and at the end its state. */
export const SideRow = ({ title, detail, end }: { title: ReactNode; detail: ReactNode; end?: ReactNode }) => (
  <li className={styles.record}>
    <div>
      {title}
      <div className={styles.label}>{detail}</div>
    </div>
    {end}
  </li>
)
