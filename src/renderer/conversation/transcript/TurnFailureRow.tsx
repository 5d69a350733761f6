import { CircleX } from 'lucide-react'
import { Button } from '../../components/Button.tsx'
import type { TurnFailure } from '../../data/conversation.model.ts'
import { formatDateTime } from '../../lib/dates.ts'
import styles from './transcript.module.css'

/** Why the latest turn failed, with the one way on. */
export const TurnFailureRow = ({
  failure,
  retryLabel = 'Retry',
  retrying,
  onRetry,
}: {
  failure: TurnFailure
  retryLabel?: string
  retrying: boolean
  onRetry(): void
}) => (
  <div role="alert" className={styles.failure}>
    <CircleX size={15} aria-hidden="true" />
    <span className={styles.reason}>{failure.message}</span>
    {failure.at && <span className={styles.at}>{formatDateTime(failure.at)}</span>}
    <Button size="small" busy={retrying} busyLabel="Retrying…" onClick={onRetry}>
      {retryLabel}
    </Button>
  </div>
)
