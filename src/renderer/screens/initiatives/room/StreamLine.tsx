import { ChevronRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { useUnfolded } from '../../../conversation/stream/unfolded.ts'
import styles from './StreamLine.module.css'

export interface StreamLineProps {
  /** The anchor of links into the room. */
  id?: string
  icon: ReactNode
  /** A short word, as "Build", "Design" or "Document". */
  kind: string
  title: ReactNode
  meta?: string | null
  chip?: ReactNode
  /** Shown beneath the line while it is open. */
  children?: ReactNode
  defaultOpen?: boolean
  /** Opens the thing elsewhere; the line itself then never unfolds. */
  onOpen?(): void
}

/** Something that the conversation brought, on one line of its stream. */
export function StreamLine({
  id,
  icon,
  kind,
  title,
  meta,
  chip,
  children,
  defaultOpen = false,
  onOpen,
}: StreamLineProps) {
  const [open, toggle] = useUnfolded(`line ${id ?? kind}`, defaultOpen)
  const unfolds = !onOpen && Boolean(children)
  return (
    <section
      id={id}
      aria-label={typeof title === 'string' ? `${kind}: ${title}` : kind}
      className={styles.line}
    >
      <button
        type="button"
        aria-expanded={unfolds ? open : undefined}
        disabled={!onOpen && !unfolds}
        onClick={onOpen ?? toggle}
        className={styles.head}
      >
        <span className={styles.well} aria-hidden="true">
          {icon}
        </span>
        <span className={styles.kind}>{kind}</span>
        <span className={styles.title} title={typeof title === 'string' ? title : undefined}>
          {title}
        </span>
        {meta && <span className={styles.meta}>{meta}</span>}
        {chip}
        {(onOpen || unfolds) && <ChevronRight size={14} aria-hidden="true" className={styles.chevron} />}
      </button>
      {unfolds && open && <div className={styles.body}>{children}</div>}
    </section>
  )
}
