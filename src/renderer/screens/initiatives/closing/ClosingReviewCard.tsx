/*
 * Shows a closing review from top to bottom: summary, answers, the founder's steps, the setup
 * items and, while `releasable`, the way to release. It keeps no state of its own: the caller
 * supplies the records and `busy`, and hears of the press through `onRelease`.
 */
import type { ClosingReview, SetupItem } from '@quorvane/api-server'
import { useId } from 'react'
import { Link } from 'react-router'
import { Button } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import type { Tone } from '../../../lib/tone.ts'
import styles from './closing.module.css'
import { SetupItemCard } from './SetupItemCard.tsx'

/**
 * Being a Map, it finds nothing for a code such as 'constructor', where a plain object would hand
 * back an inherited member. A question without an entry is shown by its code.
 */
const QUESTIONS = new Map([
  ['outcome', 'Outcome'],
  ['delivered', 'Delivered'],
  ['released', 'Released'],
  ['measured', 'Measured'],
  ['recurring', 'Recurring work'],
  ['followups', 'Follow-ups'],
])

const ANSWERS = new Map<string, { label: string; tone: Tone }>([
  ['met', { label: 'Met', tone: 'ok' }],
  ['not_met', { label: 'Not met', tone: 'crit' }],
  ['unclear', { label: 'Unclear', tone: 'mut' }],
])

interface ClosingReviewCardProps {
  review: ClosingReview & { releasable: boolean }
  setup: SetupItem[]
  /**
   * While true, a press on the release button doesn't reach `onRelease`.
   */
  busy: boolean
  onRelease(): void
}

/** How the initiative ended, and what is left for the founder. */
export function ClosingReviewCard({ review, setup, busy, onRelease }: ClosingReviewCardProps) {
  const heading = useId()
  // The footer's warning looks at the kind alone: one observation in `setup` removes it, even a
  // paused one. The warning doesn't hold back the button beside it.
  const { artifactId, summary, answers, founderSteps, releasable } = review
  return (
    <section aria-labelledby={heading} className={styles.card}>
      <header className={styles.head}>
        <h2 id={heading}>Closing review</h2>
        <Link to={`/artifacts/${encodeURIComponent(artifactId)}`} className={styles.link}>
          Open document
        </Link>
      </header>
      <p>{summary}</p>
      <dl className={styles.answers}>
        {answers.map(({ question, status, evidence }, index) => {
          // A status without an entry keeps its code as the label, in the muted tone.
          const answer = ANSWERS.get(status) ?? { label: status, tone: 'mut' }
          return (
            <div key={index}>
              <dt>
                {QUESTIONS.get(question) ?? question}
                <Chip tone={answer.tone}>{answer.label}</Chip>
              </dt>
              <dd>{evidence}</dd>
            </div>
          )
        })}
      </dl>
      {founderSteps.length > 0 && (
        <div>
          <b>Yours to do</b>
          <ul className={styles.steps}>
            {founderSteps.map((step, index) => (
              <li key={index}>{step}</li>
            ))}
          </ul>
        </div>
      )}
      {setup.length > 0 && (
        <div>
          {setup.map(item => (
            <SetupItemCard key={item.id} item={item} />
          ))}
        </div>
      )}
      {releasable && (
        <footer className={styles.foot}>
          {!setup.some(item => item.kind === 'observation') && (
            <span className={styles.warning}>
              No observation is linked yet, so the outcome won’t be measured.
            </span>
          )}
          <Button variant="primary" busy={busy} onClick={onRelease}>
            Mark released
          </Button>
        </footer>
      )}
    </section>
  )
}
