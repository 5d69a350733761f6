import { Bell } from 'lucide-react'
import { useNavigate } from 'react-router'
import { Button, IconButton } from '../../components/Button.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { List } from '../../components/list/List.tsx'
import { PopoverPanel } from '../../components/PopoverPanel.tsx'
import { useOpenHere } from '../../lib/go-to.ts'
import { age, SURFACE_LABEL } from './display.ts'
import { useMarkAll } from './mark-all.ts'
import { NotificationRow } from './NotificationRow.tsx'
import { useNotificationsContext } from './notifications.data.tsx'
import styles from './notifications.module.css'

const RECENT = 12

export function NotificationsMenu() {
  const { items, unreadCount, streamState, isLoading } = useNotificationsContext()
  const { markAll, marking, failure } = useMarkAll()
  const [open, setOpen] = useOpenHere()
  const navigate = useNavigate()

  const viewAll = () => {
    setOpen(false)
    navigate('/notifications')
  }

  return (
    <PopoverPanel
      label="Notifications"
      className={styles.menu}
      open={open}
      onOpenChange={setOpen}
      trigger={
        <IconButton
          label={unreadCount > 0 ? `Notifications, ${unreadCount} unread` : 'Notifications'}
          className={styles.bell}
        >
          <Bell aria-hidden="true" />
          {unreadCount > 0 && (
            <span className={styles.badge} aria-hidden="true">
              {unreadCount > 99 ? '99+' : unreadCount}
            </span>
          )}
        </IconButton>
      }
    >
      <div className={styles.head}>
        <h2>Notifications</h2>
        <Button variant="quiet" size="small" disabled={unreadCount === 0} busy={marking} onClick={markAll}>
          Mark all as read
        </Button>
      </div>
      {failure && (
        <p role="alert" className={styles.lost}>
          {failure}
        </p>
      )}
      {streamState === 'disconnected' && <p className={styles.lost}>Live updates disconnected.</p>}
      {isLoading ? (
        <LoadingIndicator />
      ) : items.length === 0 ? (
        <p className={styles.empty}>Nothing yet.</p>
      ) : (
        <div className={styles.recent}>
          <List lines="wrapped" label="Newest">
            {items.slice(0, RECENT).map(item => (
              <NotificationRow
                key={item.id}
                item={item}
                onChoose={() => setOpen(false)}
                end={`${SURFACE_LABEL[item.surface]} · ${age(item.createdAt)}`}
              />
            ))}
          </List>
        </div>
      )}
      <footer className={styles.foot}>
        <Button variant="quiet" onClick={viewAll}>
          View all
        </Button>
      </footer>
    </PopoverPanel>
  )
}
