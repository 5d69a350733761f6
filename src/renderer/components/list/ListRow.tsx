import { memo, type ReactNode } from 'react'
import { Link } from 'react-router'
import { isPlain } from '../../lib/keys.ts'
import { DECIDES } from '../../lib/moved-buttons.ts'
import styles from './List.module.css'

export interface ListRowProps {
  /** Where the row leads. With `onOpen` as well, a plain press opens here and any other press follows the link. */
  to?: string
  onOpen?(): void
  /** Beside the link, at its start: what folds the rows beneath, or the room that it takes on other rows. */
  before?: ReactNode
  /** A dot, icon or logo, 16 px wide. */
  lead?: ReactNode
  title: string
  detail?: ReactNode
  /** One for each column of the list; null keeps its place empty. */
  cells?: ReactNode[]
  /** Shown in the detail beside the list. */
  current?: boolean
  unread?: boolean
  /** Over and done with: still there to be read, but stepping back. */
  quiet?: boolean
  /** Buttons of the row's own, beside the link. */
  actions?: ReactNode
  /** Under the row: a small form of its own, or why a change of it was refused. */
  below?: ReactNode
  /** Names its link for whoever must find it again, as { 'data-case-link': id }. */
  marks?: Record<`data-${string}`, string>
}

export const ListRow = memo(function ListRow(props: ListRowProps) {
  const { to, onOpen, lead, title, detail, cells = [], current, unread, actions, below } = props
  const { before, quiet, marks } = props
  const words = (
    <>
      {lead && <span className={styles.lead}>{lead}</span>}
      <span className={styles.words}>
        <span className={styles.title} title={title}>
          {title}
        </span>
        {detail && (
          <span className={styles.detail} title={typeof detail === 'string' ? detail : undefined}>
            {detail}
          </span>
        )}
      </span>
      {cells.length > 0 && (
        <span className={styles.cells}>
          {cells.map((cell, index) => (
            <span key={index}>{cell}</span>
          ))}
        </span>
      )}
    </>
  )
  const shared = {
    'data-stop': '',
    tabIndex: -1,
    className: styles.link,
    'aria-current': current || undefined,
    ...marks,
  }
  return (
    <li className={styles.row} data-unread={unread} data-quiet={quiet || undefined}>
      {before}
      {to === undefined ? (
        <button type="button" {...shared} onClick={onOpen}>
          {words}
        </button>
      ) : (
        <Link
          to={to}
          {...shared}
          onClick={event => {
            if (!onOpen || !isPlain(event)) return
            event.preventDefault()
            onOpen()
          }}
        >
          {words}
        </Link>
      )}
      {actions && (
        // Rows move as agents work: the button of another one that has just come there isn't meant.
        <span {...DECIDES} className={styles.actions}>
          {actions}
        </span>
      )}
      {below && <div className={styles.below}>{below}</div>}
    </li>
  )
})
