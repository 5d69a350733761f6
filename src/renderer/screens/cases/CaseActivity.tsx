import { Chip } from '../../components/Chip.tsx'
import { type CxCase, type CxCaseAction, caseLabel, cxStatusLabel } from '../../data/cases.model.ts'
import { formatDateTime } from '../../lib/dates.ts'
import type { Tone } from '../../lib/tone.ts'
import styles from './findings.module.css'

const HIDDEN = ['draft', 'receipt']

/** What was done in the case, and what the agent noted. */
export function CaseActivity({ record: { actions, events } }: { record: CxCase }) {
  const shown = events.filter(({ kind }) => !HIDDEN.includes(kind)).reverse()
  return (
    <section aria-label="Case activity" className={styles.activity}>
      {actions.map(action => (
        <ActionEntry key={action.id} action={action} />
      ))}
      {shown.map(({ id, body, at }) => (
        <article key={id}>
          <p>{body}</p>
          <time dateTime={at}>{formatDateTime(at)}</time>
        </article>
      ))}
      {!actions.length && !events.length && <p className={styles.quiet}>No case activity yet.</p>}
    </section>
  )
}

const STATES = new Map<string, [string, Tone]>([
  ['Executed', ['Confirmed by source', 'ok']],
  ['Approved', ['Awaiting source confirmation', 'mut']],
])

function ActionEntry({ action }: { action: CxCaseAction }) {
  const { kind, targetStatus, status, text, lastError, at } = action
  const [label, tone] = STATES.get(status) ?? [caseLabel(status), status === 'Failed' ? 'crit' : 'mut']
  return (
    <article>
      <header>
        <b>
          {kind === 'set_status'
            ? `Change status to ${cxStatusLabel({ value: targetStatus })}`
            : kind === 'send_reply'
              ? 'Customer reply'
              : 'Case action'}
        </b>
        <Chip tone={tone}>{label}</Chip>
      </header>
      {text && <p>{text}</p>}
      {lastError && <p className={styles.fault}>{lastError}</p>}
      {at && <time dateTime={at}>{formatDateTime(at)}</time>}
    </article>
  )
}
