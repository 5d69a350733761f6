import type { CreativeRun } from '@quorvane/api-server'
import type { CreativeBrief, CreativeReview } from '@quorvane/operating-contracts'

/** Where it stands on the page. */
export const OWNER_REVIEW = 'owner-review'

/** What waits for the founder's eye and ear: the chosen cut before any footage. */
export function ownerReviewOf({ findings, candidates, renders, selectedRenderId }: CreativeRun) {
  const open = findings.filter(({ decision }) => decision === 'human_review')
  const selected = renders.find(({ id }) => id === selectedRenderId)?.projectId
  const versionOf = (id: string | undefined) => candidates.find(candidate => candidate.id === id)?.versionId
  return (
    open.find(
      ({ stage, subjectVersionId }) => stage === 'final' && subjectVersionId === versionOf(selected),
    ) ??
    open.find(
      ({ stage, subjectVersionId }) =>
        stage === 'footage' && candidates.some(({ versionId }) => versionId === subjectVersionId),
    )
  )
}

export const openCriteria = ({ criteria }: CreativeBrief, { findings }: CreativeReview) =>
  criteria.filter(({ id }) =>
    findings.some(({ criterionId, verdict }) => criterionId === id && verdict === 'unknown'),
  )

const CONFIRMED = 'Owner confirmed by watching or listening to the saved media.'

/** Only what was left open becomes a pass by the founder's tick. */
export const confirmed = (review: CreativeReview, criterionIds: string[]): CreativeReview => ({
  version: 1,
  revision: 0,
  title: 'Owner playback review',
  runId: review.runId,
  subjectVersionId: review.subjectVersionId,
  stage: review.stage,
  inspectionReceiptIds: review.inspectionReceiptIds,
  findings: review.findings.map(finding =>
    finding.verdict === 'unknown' && criterionIds.includes(finding.criterionId)
      ? { ...finding, verdict: 'pass', note: CONFIRMED }
      : finding,
  ),
  decision: 'satisfactory',
})
