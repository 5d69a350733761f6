import { Button } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import styles from './RoomComposer.module.css'

export interface Queued {
  /** Messages that wait for the next turn. */
  queued: readonly { id: string; content: string }[]
  onWithdraw(messageId: string): void
  withdrawing?: boolean
}

/** Stands over a composer. */
export const QueuedMessages = ({ queued, onWithdraw, withdrawing = false }: Queued) =>
  queued.length > 0 && (
    <ul aria-label="Queued messages" className={styles.queued}>
      {queued.map(({ id, content }) => (
        <li key={id}>
          <Chip>Queued</Chip>
          <span className={styles.waiting} title={content}>
            {content}
          </span>
          <Button variant="quiet" size="small" disabled={withdrawing} onClick={() => onWithdraw(id)}>
            Remove
          </Button>
        </li>
      ))}
    </ul>
  )
