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
  disabled,
  onRetry,
}: {
  failure: TurnFailure
  retryLabel?: string
  retrying: boolean
  disabled?: boolean | undefined
  onRetry(): void
}) => (
  <div role="alert" className={styles.failure}>
    <CircleX size={15} aria-hidden="true" />
    <span className={styles.reason}>{failure.message}</span>
    {failure.at && <span className={styles.at}>{formatDateTime(failure.at)}</span>}
    <Button size="small" disabled={disabled} busy={retrying} busyLabel="Retrying…" onClick={onRetry}>
      {retryLabel}
    </Button>
  </div>
)
