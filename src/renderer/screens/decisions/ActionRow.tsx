import { Link } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { DecisionCard } from '../../components/DecisionCard.tsx'
import { SeenText } from '../../components/SeenText.tsx'
import type { QueueItem, RiskLabel } from '../../data/decision-queue.model.ts'
import type { useDecisionQueue } from '../../data/decisions.data.ts'
import { displayCase } from '../../lib/display-case.ts'
import type { Tone } from '../../lib/tone.ts'
import { ActionPayload } from './ActionPayload.tsx'
import styles from './actions.module.css'
import { RejectionForm } from './RejectionForm.tsx'

/** Only money and what can't be taken back is loud: everything here waits for the founder. */
const RISK_TONE: Record<RiskLabel, Tone> = { HIGH: 'crit', MED: 'mut', LOW: 'dim' }

/** By this the key that goes to the approve button finds it. */
export const APPROVE = 'data-approve'

export interface ActionRowProps {
  item: QueueItem
  focused?: boolean
  rejecting: boolean
  setRejecting(open: boolean): void
  decisions: Pick<
    ReturnType<typeof useDecisionQueue>,
    'approve' | 'reject' | 'later' | 'deciding' | 'refused'
  >
}

/** Whose own review decides it. */
export const isReviewed = ({ action }: QueueItem) => action.type === 'execute_workspace_mcp'

/** One action that waits for the founder. */
export function ActionRow({ item, focused = false, ...answer }: ActionRowProps) {
  const { id, title, missionTitle, requestedAt, risk, riskLabel, effect, failure } = item
  const { refused } = answer.decisions
  return (
    <DecisionCard
      as="article"
      id={`action-${id}`}
      // The keyboard's place while one goes through the queue, so that Tab reaches what this row offers.
      tabIndex={-1}
      className={styles.action}
      aria-label={title}
      aria-current={focused || undefined}
      title={title}
      about={[missionTitle, requestedAt].filter(Boolean).join(' · ')}
      mark={<Chip tone={RISK_TONE[riskLabel]}>{displayCase(risk)}</Chip>}
    >
      {failure && (
        <p className={styles.error}>
          {item.type === 'start_build' ? 'Did not start' : 'Did not happen'}: {failure}
        </p>
      )}
      {effect && (
        <p className={styles.effect}>
          <SeenText prose text={effect} />
        </p>
      )}
      {/* A business operation is decided in its review, which also says what stands in the way. */}
      {!isReviewed(item) && item.blockedBy && <p className={styles.error}>{item.blockedBy}</p>}
      {refused?.actionId === id && refused.message !== failure && (
        <p className={styles.error}>
          {refused.message} {refused.place && <Link to={refused.place}>Settle that first →</Link>}
        </p>
      )}
      <ActionPayload item={item} />
      {!isReviewed(item) && <Controls item={item} {...answer} />}
    </DecisionCard>
  )
}

function Controls({ item, rejecting, setRejecting, decisions }: Omit<ActionRowProps, 'focused'>) {
  const { id, actionHash, blockedBy, failure, missionId } = item
  const { approve, reject, later, deciding } = decisions
  if (rejecting)
    return (
      <RejectionForm
        actionId={id}
        isHeard={missionId !== null}
        deciding={deciding}
        onClose={() => setRejecting(false)}
        onSend={words => reject(id, words)}
      />
    )
  return (
    <footer className={styles.buttons}>
      <Button variant="quiet" aria-keyshortcuts="l" onClick={() => later(id)}>
        Later
      </Button>
      <Button aria-keyshortcuts="r" onClick={() => setRejecting(true)}>
        Reject
      </Button>
      {!blockedBy && (
        <Button
          variant="primary"
          aria-keyshortcuts="a"
          disabled={deciding}
          onClick={() => approve(id, actionHash)}
          {...{ [APPROVE]: '' }}
        >
          {failure ? 'Try again' : 'Approve'}
        </Button>
      )}
    </footer>
  )
}
