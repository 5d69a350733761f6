import { ArrowLeft } from 'lucide-react'
import type { MouseEvent, ReactNode } from 'react'
import { Link, useLocation, useNavigate } from 'react-router'
import { cameFrom } from '../../lib/came-from.ts'
import { isPlain } from '../../lib/keys.ts'
import styles from './TopBar.module.css'

export interface TopBarProps {
  /** Where the thing belongs, as {to: '/product', label: 'Back to Product'}, read aloud by its `name` where it has one; -1 is where one came from. */
  back?: { to: string | -1; label: string; name?: string }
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
      {back && <Back {...back} />}
      <h1 title={title}>{title}</h1>
      {children}
    </div>
    {right && <div className={styles.right}>{right}</div>}
  </header>
)

function Back({ to, label, name = label }: NonNullable<TopBarProps['back']>) {
  const navigate = useNavigate()
  // The first address of a window has nothing before it.
  const { key } = useLocation()
  const goBack = (event: MouseEvent) => {
    const isBefore = to === -1 ? key !== 'default' : cameFrom(key) === to.split('?')[0]
    if (!isBefore || !isPlain(event) || event.defaultPrevented) return
    event.preventDefault()
    navigate(-1)
  }
  return (
    <Link
      to={to === -1 ? '/' : to}
      aria-label={name}
      data-tooltip={label}
      className={styles.back}
      onClick={goBack}
    >
      <ArrowLeft size={16} aria-hidden="true" />
    </Link>
  )
}
