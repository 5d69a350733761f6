import type { ReactNode } from 'react'
import { useNavigate } from 'react-router'
import { ListRow } from '../../components/list/ListRow.tsx'
import type { NotificationItem } from '../../data/notifications.model.ts'
import { useNotificationsContext } from './notifications.data.tsx'
import { ToneDot } from './ToneDot.tsx'

/** One notification of a list: choosing it marks it read and goes to what it is about. */
export function NotificationRow({
  item,
  onChoose,
  end,
}: {
  item: NotificationItem
  onChoose?(): void
  /** Where it happened, and how long ago. */
  end: ReactNode
}) {
  const { markRead } = useNotificationsContext()
  const navigate = useNavigate()
  const choose = () => {
    if (item.readAt === null) markRead(item.id).catch(() => {})
    onChoose?.()
    navigate(item.route, { state: { isForNews: true } })
  }
  return (
    <ListRow
      lead={<ToneDot tone={item.tone} readAt={item.readAt} />}
      title={item.title}
      detail={item.body}
      unread={item.readAt === null}
      cells={[end]}
      onOpen={choose}
    />
  )
}
