import type { OperationProposal } from '@quorvane/api-server'
import { useState } from 'react'
import { Link, useSearchParams } from 'react-router'
import { Button } from '../../../components/Button.tsx'
import { showWhole } from '../../../components/in-sight.ts'
import { failureMessage, placeToSettle } from '../../../lib/errors.ts'
import { ExecutionStatus } from './ExecutionStatus.tsx'
import { OperationReview } from './OperationReview.tsx'
import { useOperatingActions } from './operations.data.ts'
import styles from './operations.module.css'
import { usePreparationExpired } from './preparation-expired.ts'

/** One proposed business operation, from the founder's word to what became of it. */
export function OperationActionReview({
  action,
  executionEnabled,
}: {
  action: OperationProposal
  executionEnabled: boolean
}) {
  const { id, actionHash, status, preview, execution } = action
  const { busy, approve, reject, renew, resolve } = useOperatingActions()
  const [error, setError] = useState<{ words: string; reason: string; place: string | null } | null>(null)
  const [queued, setQueued] = useState(false)
  const expired = usePreparationExpired(preview?.preparation.expiresAt)
  const isPending = status === 'Pending' && !queued
  /** News of it lead here. */
  const isAsked = useSearchParams()[0].get('action') === id

  async function send(request: () => Promise<unknown>, refusal: string) {
    setError(null)
    try {
      await request()
      return true
    } catch (cause) {
      setError({ words: refusal, reason: failureMessage(cause, ''), place: placeToSettle(cause) })
      return false
    }
  }
  const decide = (request: () => Promise<unknown>) =>
    send(request, 'This decision could not be saved. Refresh and review the current operation.')

  const newReview = (
    <Button disabled={busy} onClick={() => void send(() => renew(id), 'A new review could not be prepared.')}>
      Prepare a new review
    </Button>
  )

  return (
    <div ref={isAsked ? showWhole : null} className={styles.proposal}>
      {preview ? (
        <OperationReview preparation={preview.preparation} showExpiry={isPending} />
      ) : (
        <p className={styles.critical}>This proposal could not be validated.</p>
      )}
      {execution ? (
        <ExecutionStatus
          execution={execution}
          executionEnabled={executionEnabled}
          busy={busy}
          onResolve={applied =>
            void send(
              () => resolve(execution.id, applied),
              'This outcome could not be saved. Refresh and try again.',
            )
          }
        />
      ) : (
        !isPending && <p role="status">{waitingWords(status, queued)}</p>
      )}
      {isPending && (
        <>
          {!executionEnabled && <p className={styles.attention}>Business operation execution is paused.</p>}
          <div className={styles.buttons}>
            <Button disabled={busy} onClick={() => void decide(() => reject(id))}>
              Reject proposal
            </Button>
            {/* Also for an operation that changed, which only a refused approval tells. */}
            {(expired || error) && preview && newReview}
            <Button
              variant="primary"
              disabled={busy || expired || !executionEnabled || !preview || !actionHash}
              onClick={async () => {
                if (await decide(() => approve(id, actionHash))) setQueued(true)
              }}
            >
              Approve operation
            </Button>
          </div>
        </>
      )}
      {execution?.state === 'failed' && preview && <div className={styles.buttons}>{newReview}</div>}
      {error && (
        <p role="alert" className={styles.critical}>
          {error.words} {error.reason} {error.place && <Link to={error.place}>Settle that first →</Link>}
        </p>
      )}
    </div>
  )
}

function waitingWords(status: OperationProposal['status'], queued: boolean): string {
  if (queued) return 'Queued for execution.'
  return status === 'Approved' ? 'Awaiting execution status.' : status
}
