import { Button } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import type { QueueItem, RiskLabel } from '../../data/decision-queue.model.ts'
import type { useDecisionQueue } from '../../data/decisions.data.ts'
import { displayCase } from '../../lib/display-case.ts'
import type { Tone } from '../../lib/tone.ts'
import { ActionPayload } from './ActionPayload.tsx'
import { AnswerForm, type AnswerKind } from './AnswerForm.tsx'
import styles from './actions.module.css'

const RISK_TONE: Record<RiskLabel, Tone> = { HIGH: 'crit', MED: 'amb', LOW: 'dim' }

/** By this the key that goes to the approve button finds it. */
export const APPROVE = 'data-approve'

export interface ActionRowProps {
  item: QueueItem
  focused?: boolean
  /** The form that is open in this row. */
  answering: AnswerKind | null
  setAnswering(kind: AnswerKind | null): void
  decisions: Pick<ReturnType<typeof useDecisionQueue>, 'approve' | 'revise' | 'reject' | 'later' | 'deciding'>
}

/** One action that waits for the founder. */
export function ActionRow({ item, focused = false, ...answer }: ActionRowProps) {
  const { id, title, missionTitle, requestedAt, risk, riskLabel, effect, failure } = item
  return (
    <article
      id={`action-${id}`}
      // The keyboard's place while one goes through the queue, so that Tab reaches what this row offers.
      tabIndex={-1}
      aria-label={title}
      aria-current={focused || undefined}
      className={styles.action}
    >
      <header>
        <b>{title}</b>
        <Chip tone={RISK_TONE[riskLabel]}>{displayCase(risk)}</Chip>
        <span>{[missionTitle, requestedAt].filter(Boolean).join(' · ')}</span>
      </header>
      {failure && (
        <p className={styles.error}>
          {item.type === 'start_build' ? 'Did not start' : 'Did not happen'}: {failure}
        </p>
      )}
      {effect && <p className={styles.effect}>{effect}</p>}
      <ActionPayload item={item} />
      {/* A business operation is decided in its review, which also says what stands in the way. */}
      {!isReviewed(item) && (
        <>
          {item.blockedBy && <p className={styles.error}>{item.blockedBy}</p>}
          <Controls item={item} {...answer} />
        </>
      )}
    </article>
  )
}

/** Whose own review decides it. */
export const isReviewed = ({ action }: QueueItem) => action.type === 'execute_workspace_mcp'

function Controls({ item, answering, setAnswering, decisions }: Omit<ActionRowProps, 'focused'>) {
  const { id, actionHash, blockedBy, failure } = item
  const { approve, revise, reject, later, deciding } = decisions
  if (answering)
    return (
      <AnswerForm
        actionId={id}
        kind={answering}
        deciding={deciding}
        onClose={() => setAnswering(null)}
        onSend={(kind, words) => (kind === 'revise' ? revise(id, words) : reject(id, words))}
      />
    )
  return (
    <footer>
      <Button variant="quiet" aria-keyshortcuts="l" onClick={() => later(id)}>
        Later
      </Button>
      <Button aria-keyshortcuts="r" onClick={() => setAnswering('reject')}>
        Reject
      </Button>
      <Button aria-keyshortcuts="v" onClick={() => setAnswering('revise')}>
        Revise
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
