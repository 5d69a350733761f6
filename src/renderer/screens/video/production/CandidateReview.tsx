import type { CreativeRun } from '@quorvane/api-server'
import type { CreativePolicy } from '@quorvane/operating-contracts'
import { useState } from 'react'
import { Section } from '../../../components/Section.tsx'
import type { CreativeRunActions } from '../../../data/creative-runs.data.ts'
import { useFailure } from '../../../data/drafts/late-failure.ts'
import { failureMessage } from '../../../lib/errors.ts'
import { CandidateCard } from './CandidateCard.tsx'
import { OwnerReview } from './OwnerReview.tsx'
import { ownerReviewOf } from './owner-review.ts'
import styles from './production.module.css'

interface Props {
  run: CreativeRun
  policyMode: CreativePolicy['mode']
  actions: CreativeRunActions
}

/** The candidates of a run side by side, and what only the founder can judge of them. */
export function CandidateReview({ run, policyMode, actions }: Props) {
  const [revised, setRevised] = useState<string | null>(null)
  const [saving, setSaving] = useState(false)
  const [error, setError] = useFailure(`candidates ${run.id}`)
  const review = ownerReviewOf(run)

  /** Says whether it was carried out. */
  async function attempt(work: () => Promise<unknown>, fallback: string) {
    setSaving(true)
    setError(null)
    try {
      await work()
      return true
    } catch (cause) {
      setError(failureMessage(cause, fallback))
      return false
    } finally {
      setSaving(false)
    }
  }
  return (
    <>
      <Section label="Candidates" name="Video candidates">
        <p className={styles.quiet}>Compare saved takes and critiques.</p>
        <div className={styles.candidates}>
          {run.candidates.map(candidate => (
            <CandidateCard
              key={candidate.id}
              run={run}
              candidate={candidate}
              isRevised={revised === candidate.id}
              busy={saving || actions.busy}
              saving={saving}
              onRevise={isOpen => {
                setError(null)
                setRevised(isOpen ? candidate.id : null)
              }}
              onSave={document =>
                attempt(
                  () => actions.saveCandidate(candidate.id, document),
                  'The candidate changed. Reload before saving.',
                )
              }
              onSelect={renderId =>
                void attempt(
                  () => actions.selectCut(run.id, renderId, run.revision),
                  'The cut changed. Reload before selecting.',
                )
              }
            />
          ))}
        </div>
      </Section>
      {review && (
        <OwnerReview
          // Ticks belong to one review.
          key={review.id}
          review={review}
          brief={run.brief}
          saving={saving}
          onConfirm={(reviewed, confirmed) =>
            void attempt(async () => {
              await actions.confirmReview(reviewed, run.revision, confirmed)
              if (reviewed.stage === 'footage') await actions.resume(run.id, run.revision)
            }, 'Review changed. Reload and check the saved media again.')
          }
        />
      )}
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
      {policyMode === 'bounded_task' && !run.authorizationActionId && (
        <p className={styles.quiet}>This brief has no approved allowance for bounded production.</p>
      )}
    </>
  )
}
