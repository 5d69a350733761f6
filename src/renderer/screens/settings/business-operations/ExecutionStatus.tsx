import { type OperationExecution, operationExecutionStatus } from '@quorvane/operating-contracts'
import { Chip } from '../../../components/Chip.tsx'
import { Unconfirmed } from '../../../components/Unconfirmed.tsx'
import { formatDateTime } from '../../../lib/dates.ts'
import type { Tone } from '../../../lib/tone.ts'
import { TargetFacts } from './OperationReview.tsx'
import styles from './operations.module.css'

interface Props {
  execution: OperationExecution
  executionEnabled: boolean
  busy: boolean
  /** The founder looked in the company's system and says whether it took effect. */
  onResolve(applied: boolean): void
}

const toneOf = (state: OperationExecution['state']): Tone =>
  state === 'succeeded' ? 'ok' : state === 'failed' ? 'crit' : 'amb'

/** What became of an approved operation. */
export function ExecutionStatus({ execution, executionEnabled, busy, onResolve }: Props) {
  const { state, summary, outcome, updatedAt } = execution
  const notes = [...settledNotes(execution), ...(state === 'queued' && !executionEnabled ? [PAUSED] : [])]
  return (
    <div role="status" className={styles.execution}>
      <header>
        <Chip tone={toneOf(state)}>{operationExecutionStatus(state).label}</Chip>
        <span className={styles.quiet}>Updated {formatDateTime(updatedAt)}</span>
      </header>
      {summary && <p className={styles.summary}>{summary}</p>}
      {notes.map(note => (
        <p key={note}>{note}</p>
      ))}
      {outcome?.before && (
        <div className={styles.change}>
          <section>
            <h4>Before</h4>
            <TargetFacts target={outcome.before} />
          </section>
          {outcome.after && (
            <section>
              <h4>After</h4>
              <TargetFacts target={outcome.after} />
            </section>
          )}
        </div>
      )}
      {state === 'unconfirmed' && (
        <Unconfirmed busy={busy} onSay={onResolve} words={{ happened: 'Applied', didNot: 'Not applied' }}>
          Look at the record in your company’s system.
        </Unconfirmed>
      )}
    </div>
  )
}

const PAUSED = 'Execution is paused.'

function settledNotes({ state, resolvedBy, outcome }: OperationExecution): string[] {
  if (resolvedBy === 'founder')
    return [state === 'succeeded' ? 'You marked this applied.' : 'You marked this not applied.']
  if (resolvedBy !== 'source' || state !== 'succeeded') return []
  if (outcome?.confirmation === 'unchanged') return ['The record looked unchanged afterward.']
  if (outcome?.confirmation === 'unavailable') return ['The record could not be read afterward.']
  return []
}
