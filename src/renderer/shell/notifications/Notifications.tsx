import { moveByArrows } from '../../components/arrow-keys.ts'
import { Button } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { Exception } from '../../components/Exception.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Section } from '../../components/Section.tsx'
import { useNotificationsContext } from '../../data/notifications.data.tsx'
import { groupByDay } from './day-groups.ts'
import { age, SURFACE_LABEL } from './display.ts'
import { NotificationRow } from './NotificationRow.tsx'
import styles from './notifications.module.css'

export function Notifications() {
  const { items, unreadCount, streamState, isLoading, error, retry, markAllRead } = useNotificationsContext()
  return (
    <div className={styles.page}>
      <PageTitle
        title="Notifications"
        sub={unreadCount > 0 && `${unreadCount} unread`}
        right={
          <Button disabled={unreadCount === 0} onClick={() => void markAllRead().catch(() => {})}>
            Mark all read
          </Button>
        }
      />
      {streamState === 'disconnected' && <Exception>Live updates disconnected.</Exception>}
      {isLoading && <LoadingIndicator />}
      {!isLoading && error && (
        <div role="alert" className={styles.failed}>
          {error}
          <Button onClick={retry}>Retry</Button>
        </div>
      )}
      {!isLoading && !error && items.length === 0 && <p className={styles.empty}>No notifications.</p>}
      {groupByDay(items).map(({ day, items: group }) => (
        <Section key={day} label={day}>
          <ul className={styles.day} onKeyDown={moveByArrows}>
            {group.map(item => (
              <NotificationRow key={item.id} item={item}>
                <span className={styles.words}>
                  <span className={styles.title}>{item.title}</span>
                  {item.body && <span className={styles.body}>{item.body}</span>}
                </span>
                <span className={styles.side}>
                  <Chip>{SURFACE_LABEL[item.surface]}</Chip>
                  <span className={styles.meta}>{age(item.createdAt)}</span>
                </span>
              </NotificationRow>
            ))}
          </ul>
        </Section>
      ))}
    </div>
  )
}
