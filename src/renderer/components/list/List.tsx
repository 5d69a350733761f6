import type { CSSProperties, ReactNode } from 'react'
import { useArrowGroup } from '../arrow-group.ts'
import styles from './List.module.css'

export interface ListProps {
  /** What the rows are; leave it out under a heading that already says it. */
  label?: string
  /** Widths of the cells at the end of each row, such as "64px 32px": they stand below one another. */
  columns?: string
  /**
   * `two`: the detail has a line of its own, for rows that are read and not only scanned. `wrapped`: title and
   * detail may take two lines each. `under`: the detail has the whole width beneath title and cells.
   */
  lines?: 'one' | 'two' | 'wrapped' | 'under'
  /** A detail stands open beside the list: the arrows open each row they reach. */
  follow?: boolean
  children: ReactNode
}

/** The one way to draw a list of things that lead somewhere. Arrows or j and k move, Enter opens. */
export function List({ label, columns = 'auto', lines = 'one', follow, children }: ListProps) {
  const group = useArrowGroup<HTMLUListElement>('down', follow)
  return (
    <div className={styles.list} data-lines={lines} style={{ '--columns': columns } as CSSProperties}>
      <ul aria-label={label} {...group}>
        {children}
      </ul>
    </div>
  )
}
