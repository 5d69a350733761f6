import { CloudOff } from 'lucide-react'
import { useNotificationsContext } from './notifications/notifications.data.tsx'
import styles from './TitleBar.module.css'

/** The frame's one quiet word about a lost server; an interruption of a moment isn't worth it. */
export function OfflineSign() {
  const { streamState } = useNotificationsContext()
  return (
    <span role="status">
      {streamState === 'disconnected' && (
        <span
          className={styles.offline}
          title="Quorvane can’t reach its server. It keeps trying; what you see may be out of date."
        >
          <CloudOff size={14} aria-hidden="true" />
          Offline
        </span>
      )}
    </span>
  )
}
