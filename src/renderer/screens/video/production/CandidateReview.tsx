import type { CreativeRun } from '@quorvane/api-server'
import type { CreativePolicy } from '@quorvane/operating-contracts'
import { useState } from 'react'
import { Section } from '../../../components/Section.tsx'
import type { CreativeRunActions } from '../../../data/creative-runs.data.ts'
import { useFailure } from '../../../data/drafts/late-failure.ts'
import { ownDrafts, useOwnDraft } from '../../../data/drafts/own-drafts.ts'
import { failureMessage } from '../../../lib/errors.ts'
import { CandidateCard } from './CandidateCard.tsx'
import type { Revision } from './candidate-props.ts'
import { OwnerReview } from './OwnerReview.tsx'
import { ownerReviewOf } from './owner-review.ts'
import styles from './production.module.css'

/** Which one is open; its words are kept by themselves. */
const revisions = ownDrafts<Revision>('qv:candidate-revision')

interface Props {
  run: CreativeRun
  policyMode: CreativePolicy['mode']
  actions: CreativeRunActions
}

/** The candidates of a run side by side, and what only the founder can judge of them. */
export function CandidateReview({ run, policyMode, actions }: Props) {
  const revision = useOwnDraft(revisions, run.id)
  const [saving, setSaving] = useState(false)
  const [error, setError] = useFailure(`candidates ${run.id}`)
  const review = ownerReviewOf(run)

  async function attempt(work: () => Promise<unknown>, fallback: string) {
    setSaving(true)
    setError(null)
    try {
      await work()
    } catch (cause) {
      setError(failureMessage(cause, fallback))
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
              revision={revision.value?.candidateId === candidate.id ? revision.value : null}
              busy={saving || actions.busy}
              saving={saving}
              onRevise={next => {
                setError(null)
                revision.write(next)
              }}
              onSave={(document, onSaved) => {
                const sent = revision.capture()
                void attempt(async () => {
                  await actions.saveCandidate(candidate.id, document)
                  onSaved()
                  sent.clearIfUnchanged()
                }, 'The candidate changed. Reload before saving.')
              }}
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
