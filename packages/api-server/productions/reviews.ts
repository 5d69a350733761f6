import { randomUUID } from 'node:crypto'
import type { CreativeBrief, CreativeFinding, CreativeReview } from '@quorvane/operating-contracts'
import type { Store } from '../store/store.ts'
import type { CreativeCandidate } from './records.ts'

export type SavedReview = CreativeReview & { id: string }

export const reviewsOf = (store: Store, runId: string): SavedReview[] =>
  store
    .all<{ review: string }>('SELECT review FROM creative_reviews WHERE run_id = ? ORDER BY rowid', runId)
    .map(({ review }) => JSON.parse(review) as SavedReview)

/** A newer look at the same thing takes the place of the older one, by which a cut may have been accepted. */
export function saveReview(store: Store, workspaceId: string, review: CreativeReview): SavedReview {
  const saved = { ...review, id: randomUUID() }
  if (review.stage === 'final')
    store.run(
      'UPDATE creative_renders SET review_id = NULL WHERE run_id = ? AND project_version_id = ?',
      review.runId,
      review.subjectVersionId,
    )
  store.run(
    `DELETE FROM creative_reviews WHERE run_id = ? AND json_extract(review, '$.stage') = ?
     AND json_extract(review, '$.subjectVersionId') = ?`,
    review.runId,
    review.stage,
    review.subjectVersionId,
  )
  store.insert('creative_reviews', {
    id: saved.id,
    workspace_id: workspaceId,
    run_id: review.runId,
    review: JSON.stringify(saved),
  })
  return saved
}

/** What only the founder can judge now: the final cut before footage. */
export function openReview(reviews: SavedReview[], candidates: CreativeCandidate[]): SavedReview | undefined {
  const open = reviews.filter(
    ({ decision, subjectVersionId }) =>
      decision === 'human_review' && candidates.some(({ versionId }) => versionId === subjectVersionId),
  )
  return open.find(({ stage }) => stage === 'final') ?? open[0]
}

/** Criteria that stand in the way of accepting it. */
export const unmet = (brief: CreativeBrief, findings: CreativeFinding[]) =>
  brief.criteria.filter(
    ({ id, blocking }) =>
      blocking && findings.find(({ criterionId }) => criterionId === id)?.verdict !== 'pass',
  )
