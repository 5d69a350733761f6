import { type PayloadOf, payloadOf } from '@quorvane/operating-contracts'
import { Button } from '../../components/Button.tsx'
import { Chip } from '../../components/Chip.tsx'
import { classes } from '../../components/classes.ts'
import { SeenText } from '../../components/SeenText.tsx'
import type { QueueItem } from '../../data/decision-queue.model.ts'
import type { DecisionMark } from '../../data/decisions.data.ts'
import { DECIDES } from '../../lib/moved-buttons.ts'
import styles from './changes.module.css'
import { RuleChangeDiff } from './RuleChangeDiff.tsx'

/** Whose copy of a document is meant. */
export const OPERATING_SCOPE_LABELS = new Map([
  ['baseline', 'Quorvane'],
  ['account', 'All your companies'],
  ['workspace', 'This company'],
])

export interface RuleChangeRow {
  id: string
  title: string
  detail: string
  ruleChange: PayloadOf<'update_operating_document'>
}

export const pendingRuleChanges = (items: readonly QueueItem[]): RuleChangeRow[] =>
  items.flatMap(({ id, title, detail, action }) => {
    const ruleChange = payloadOf(action, 'update_operating_document')
    return ruleChange ? { id, title, detail, ruleChange } : []
  })

/** Changes that agents propose to their own guidance. */
export const PendingRuleChanges = ({
  items,
  decided,
  onApprove,
  onReject,
  className,
}: {
  items: readonly RuleChangeRow[]
  decided: ReadonlyMap<string, DecisionMark>
  onApprove(actionId: string): void
  onReject(actionId: string): void
  className?: string
}) => (
  <section aria-label="Pending rule changes" {...DECIDES} className={classes(styles.card, className)}>
    <b>Pending rule changes</b>
    <ul className={styles.edits}>
      {items.map(({ id, title, detail, ruleChange }) => {
        const mark = decided.get(id)
        if (mark)
          return (
            <li key={id} className={styles.settled}>
              <span title={title}>{title}</span>
              <span data-approved={mark === 'APPROVE' || undefined}>
                {mark === 'APPROVE' ? '✓ Approved' : '○ Rejected'}
              </span>
            </li>
          )
        return (
          <li key={id}>
            <SeenText prose text={title} />{' '}
            <Chip>{OPERATING_SCOPE_LABELS.get(ruleChange.scope) ?? ruleChange.scope}</Chip>
            {detail && (
              <p className={styles.preview}>
                <SeenText prose text={detail} />
              </p>
            )}
            <details>
              <summary>Show change</summary>
              <RuleChangeDiff before={ruleChange.before} after={ruleChange.after} />
            </details>
            <div className={styles.buttons}>
              <Button onClick={() => onReject(id)}>Reject</Button>
              <Button variant="primary" onClick={() => onApprove(id)}>
                Approve
              </Button>
            </div>
          </li>
        )
      })}
    </ul>
  </section>
)
