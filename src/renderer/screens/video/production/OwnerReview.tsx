import type { CreativeBrief, CreativeReview } from '@quorvane/operating-contracts'
import { useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { CheckField } from '../../../components/fields/choices.tsx'
import { confirmed, OWNER_REVIEW, openCriteria } from './owner-review.ts'
import styles from './production.module.css'

/** What the agent could neither see nor hear: the founder plays it and says so. */
export function OwnerReview(props: {
  review: CreativeReview
  brief: CreativeBrief
  saving: boolean
  onConfirm(review: CreativeReview, criterionIds: string[]): void
}) {
  const { review, brief, saving, onConfirm } = props
  const [checked, setChecked] = useState<string[]>([])
  const isFinal = review.stage === 'final'
  const open = openCriteria(brief, review)
  const isComplete = open.every(({ id, blocking }) => !blocking || checked.includes(id))
  return (
    <section id={OWNER_REVIEW} aria-label="Human evidence review" className={styles.owner}>
      <h2>Check the evidence gaps</h2>
      <p>
        Sound and continuous motion need playback to verify. Play the{' '}
        {isFinal ? 'saved cut' : 'selected takes'} before confirming.
      </p>
      {open.map(({ id, description }) => (
        <CheckField
          key={id}
          label={`I personally verified: ${description}`}
          checked={checked.includes(id)}
          onChange={isChecked => setChecked(isChecked ? [...checked, id] : checked.filter(one => one !== id))}
        />
      ))}
      <p className={styles.quiet}>Blocking criteria must pass before acceptance.</p>
      <div className={styles.buttons}>
        <Button
          variant="primary"
          disabled={!isComplete}
          busy={saving}
          busyLabel="Saving…"
          onClick={() => onConfirm(confirmed(review, checked), checked)}
        >
          {isFinal ? 'Accept reviewed cut' : 'Confirm and continue'}
        </Button>
      </div>
    </section>
  )
}
