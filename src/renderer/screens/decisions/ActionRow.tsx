import { useEffect, useRef, useState } from 'react'
import { Button } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { ComposerTextarea } from '../../components/ComposerTextarea.tsx'
import type { QueueItem, RiskLabel } from '../../data/decision-queue.model.ts'
import { displayCase } from '../../lib/display-case.ts'
import type { Tone } from '../../lib/tone.ts'
import { ActionPayload } from './ActionPayload.tsx'
import styles from './actions.module.css'

const RISK_TONE: Record<RiskLabel, Tone> = { HIGH: 'crit', MED: 'amb', LOW: 'dim' }

/** By this the key that goes to the approve button finds it. */
export const APPROVE = 'data-approve'

export interface ActionRowProps {
  item: QueueItem
  focused?: boolean
  /** Its rejection form is open. */
  rejecting: boolean
  setRejecting(open: boolean): void
  deciding: boolean
  onApprove(): void
  onReject(reason: string): void
  onLater(): void
}

/** One action that waits for the founder. */
export function ActionRow({ item, focused = false, ...decisions }: ActionRowProps) {
  const { id, title, missionTitle, requestedAt, risk, riskLabel, detail } = item
  const row = useRef<HTMLElement>(null)
  useEffect(() => {
    if (!focused) return
    // The keyboard's place too, so that Tab goes on to what the row itself offers.
    row.current?.focus({ preventScroll: true })
    row.current?.scrollIntoView({ block: 'nearest' })
  }, [focused])
  return (
    <article
      ref={row}
      tabIndex={-1}
      id={`action-${id}`}
      aria-label={title}
      aria-current={focused || undefined}
      className={styles.action}
    >
      <header>
        <b>{title}</b>
        <Chip tone={RISK_TONE[riskLabel]}>{displayCase(risk)}</Chip>
        <span>{[missionTitle, requestedAt].filter(Boolean).join(' · ')}</span>
      </header>
      {detail && !item.planChange && !item.ruleChange && <p>{detail}</p>}
      <ActionPayload item={item} />
      {/* A business operation is decided in its review, which also says what stands in the way. */}
      {!item.operation && (
        <>
          {item.blockedBy && <p className={styles.error}>{item.blockedBy}</p>}
          <Controls item={item} {...decisions} />
        </>
      )}
    </article>
  )
}

function Controls({
  item,
  rejecting,
  setRejecting,
  deciding,
  onApprove,
  onReject,
  onLater,
}: Omit<ActionRowProps, 'focused'>) {
  const [reason, setReason] = useState('')
  const words = reason.trim()
  if (rejecting)
    return (
      <div className={styles.rejecting}>
        <ComposerTextarea
          autoFocus
          aria-label="Rejection reason"
          placeholder="Why this is rejected"
          value={reason}
          onChange={event => setReason(event.target.value)}
        />
        <footer>
          <Button onClick={() => setRejecting(false)}>Keep it</Button>
          <Button variant="danger" disabled={!words || deciding} onClick={() => onReject(words)}>
            Reject this
          </Button>
        </footer>
      </div>
    )
  return (
    <footer>
      <Button variant="quiet" onClick={onLater}>
        Later
      </Button>
      <Button onClick={() => setRejecting(true)}>Reject</Button>
      {!item.blockedBy && (
        <Button variant="primary" disabled={deciding} onClick={onApprove} {...{ [APPROVE]: '' }}>
          {item.buildProposal?.failure ? 'Try again' : 'Approve'}
        </Button>
      )}
    </footer>
  )
}
