import type { ReactNode } from 'react'
import { useNavigate } from 'react-router'
import { useNotificationsContext } from '../../data/notifications.data.tsx'
import type { NotificationItem } from '../../data/notifications.model.ts'
import styles from './notifications.module.css'
import { ToneDot } from './ToneDot.tsx'

/** One notification of a list: choosing it marks it read and goes to what it is about. */
export function NotificationRow({
  item,
  onChoose,
  children,
}: {
  item: NotificationItem
  onChoose?(): void
  children: ReactNode
}) {
  const { markRead } = useNotificationsContext()
  const navigate = useNavigate()
  const choose = () => {
    if (item.readAt === null) markRead(item.id).catch(() => {})
    onChoose?.()
    navigate(item.route)
  }
  return (
    <li>
      <button
        type="button"
        className={styles.row}
        data-unread={item.readAt === null || undefined}
        onClick={choose}
      >
        <ToneDot tone={item.tone} />
        {children}
      </button>
    </li>
  )
}
