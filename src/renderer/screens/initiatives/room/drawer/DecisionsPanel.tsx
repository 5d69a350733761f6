import { operationExecutionStatus } from '@quorvane/operating-contracts'
import { Link } from 'react-router'
import { Chip } from '../../../../components/Chip.tsx'
import type { MissionDecision } from '../../../../data/mission-decision.ts'
import { formatDateTime } from '../../../../lib/dates.ts'
import { displayCase } from '../../../../lib/display-case.ts'
import type { Tone } from '../../../../lib/tone.ts'
import { useInRoom } from '../in-room.ts'
import styles from './drawer.module.css'

function toneOf({ operationExecution, pending, status }: MissionDecision): Tone {
  const state = operationExecution?.state
  if (pending || (state && state !== 'succeeded' && state !== 'failed')) return 'amb'
  if (status === 'Failed') return 'crit'
  return status === 'Rejected' ? 'dim' : 'ok'
}

const statusOf = ({ operationExecution, status }: MissionDecision) =>
  operationExecution ? operationExecutionStatus(operationExecution.state).label : displayCase(status)

export function DecisionsPanel() {
  const { decisions } = useInRoom().mission
  return (
    <section aria-label="Decisions">
      {decisions.length === 0 && <p className={styles.dim}>No decisions yet.</p>}
      {decisions.map(decision => (
        <div key={decision.id} className={styles.row}>
          <span className={styles.words}>
            {decision.href ? (
              <Link to={decision.href} className={styles.link}>
                {decision.title}
              </Link>
            ) : (
              decision.title
            )}
            <span className={styles.small}>
              {formatDateTime(decision.at)}
              {decision.reason && ` · ${decision.reason}`}
            </span>
          </span>
          <Chip tone={toneOf(decision)}>{statusOf(decision)}</Chip>
        </div>
      ))}
    </section>
  )
}
