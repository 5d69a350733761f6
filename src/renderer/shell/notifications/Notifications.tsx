import { Button } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { Exception } from '../../components/Exception.tsx'
import { List } from '../../components/list/List.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { Skeleton } from '../../components/Skeleton.tsx'
import { groupByDay } from './day-groups.ts'
import { age, SURFACE_LABEL } from './display.ts'
import { useMarkAll } from './mark-all.ts'
import { NotificationRow } from './NotificationRow.tsx'
import { useNotificationsContext } from './notifications.data.tsx'
import styles from './notifications.module.css'

export function Notifications() {
  const { items, unreadCount, streamState, isLoading, error, retry } = useNotificationsContext()
  const { markAll, marking, failure } = useMarkAll()
  return (
    <div className={styles.page}>
      <PageTitle
        title="Notifications"
        sub={unreadCount > 0 && `${unreadCount} unread`}
        right={
          <Button disabled={unreadCount === 0} busy={marking} onClick={markAll}>
            Mark all read
          </Button>
        }
      />
      {failure && <Failed error={failure} />}
      {streamState === 'disconnected' && <Exception>Live updates disconnected.</Exception>}
      {isLoading && <Skeleton />}
      {!isLoading && error && <Failed error={error} retry={retry} />}
      {!isLoading && !error && items.length === 0 && <p className={styles.empty}>No notifications.</p>}
      {groupByDay(items).map(({ day, items: group }) => (
        <Section key={day} label={day}>
          <List lines="wrapped" columns="max-content">
            {group.map(item => (
              <NotificationRow
                key={item.id}
                item={item}
                end={
                  <span className={styles.side}>
                    <Chip>{SURFACE_LABEL[item.surface]}</Chip>
                    {age(item.createdAt)}
                  </span>
                }
              />
            ))}
          </List>
        </Section>
      ))}
    </div>
  )
}
