import type { GoalState } from '@quorvane/operating-contracts'
import styles from './goals.module.css'

export const STATE_LABEL: Record<GoalState, string> = {
  planned: 'Planned',
  in_progress: 'In progress',
  blocked: 'Blocked',
  done: 'Done',
  deferred: 'Deferred',
  observing: 'Observing',
}

/** What stands inside the ring. */
const INNER: Partial<Record<GoalState, string>> = {
  in_progress: 'M7 3.5a3.5 3.5 0 0 1 0 7z',
  observing: 'M7 7V3.5A3.5 3.5 0 1 1 3.5 7z',
}

export const GoalStatusIcon = ({ state }: { state: GoalState }) => (
  <svg width="14" height="14" viewBox="0 0 14 14" role="img" className={styles.icon} data-state={state}>
    <title>{STATE_LABEL[state]}</title>
    {state === 'done' ? (
      <>
        <circle cx="7" cy="7" r="6.25" fill="currentColor" />
        <path d="M4.25 7.2 6.2 9.1l3.6-4" fill="none" stroke="var(--pane)" strokeWidth="1.5" />
      </>
    ) : (
      <>
        <circle
          cx="7"
          cy="7"
          r="5.75"
          fill="none"
          stroke="currentColor"
          strokeWidth="1.5"
          strokeDasharray={state === 'deferred' ? '2 2' : undefined}
        />
        {state === 'blocked' && <path d="M4.5 7h5" stroke="currentColor" strokeWidth="1.5" />}
        {INNER[state] && <path d={INNER[state]} fill="currentColor" />}
      </>
    )}
  </svg>
)
