import { creativeReview } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { followFilm } from '../programs/corrected-film.ts'
import { notFound, Refusal } from '../refusal.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import { madeId } from '../store/record-id.ts'
import type { Store, Touch } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { openRun, speak } from '../turns/speak.ts'
import { candidatesOf } from './candidates.ts'
import { rendersOf } from './renders.ts'
import { reviewsOf, type SavedReview, saveReview, unmet } from './reviews.ts'
import { briefOf, changeRun, findRun } from './run.ts'

const CONFIRMED = 'Owner confirmed by watching or listening to the saved media.'
const GO_ON = 'The founder watched the footage and confirmed what you had left open. Go on from there.'

/**
 * The founder watched and listened. Only what was left open becomes a pass, and only by a tick of this very review; what
 * the agent found wrong stays wrong.
 */
export const confirmCreativeReview = inWorkspace
  .input(
    z.object({
      review: creativeReview,
      expectedRunRevision: seenRevision,
      confirmedCriterionIds: z.array(madeId).max(20),
    }),
  )
  .mutation(({ ctx: { store, workspace }, input }): void =>
    store.write(touch => {
      const { runId, subjectVersionId, stage } = input.review
      const run = findRun(store, workspace.id, runId)
      requireCurrent(run.revision, input.expectedRunRevision)
      const asked = reviewsOf(store, runId).find(
        review => review.subjectVersionId === subjectVersionId && review.stage === stage,
      )
      if (!asked) throw notFound('review')
      if (!candidatesOf(store, runId).some(({ versionId }) => versionId === subjectVersionId))
        throw new Refusal('CONFLICT', 'The video changed since it was reviewed. Look at the new version.')
      if (asked.decision !== 'human_review') return
      const findings = asked.findings.map(finding =>
        finding.verdict === 'unknown' && input.confirmedCriterionIds.includes(finding.criterionId)
          ? { ...finding, verdict: 'pass' as const, note: CONFIRMED }
          : finding,
      )
      const [missing] = unmet(briefOf(run), findings)
      if (missing) throw new Refusal('BAD_REQUEST', `This must be true first: ${missing.description}`)
      accept(
        store,
        touch,
        workspace.id,
        saveReview(store, workspace.id, {
          ...asked,
          title: 'Owner playback review',
          findings,
          decision: 'satisfactory',
        }),
      )
      // Its agent may still be saying that it waits for this: resumed only now, it would never hear.
      if (stage === 'footage' && openRun(store, runId))
        speak(store, touch, runId, { userId: null, content: GO_ON }, 'production')
      touch({ workspaceId: workspace.id, entity: 'mission', id: runId })
    }),
  )

/** A final review that is satisfactory makes its cut one that can be published. */
export function accept(
  store: Store,
  touch: Touch,
  workspaceId: string,
  { id, runId, stage, subjectVersionId }: SavedReview,
) {
  if (stage !== 'final') return
  const cuts = rendersOf(store, runId)
  const cut = cuts.findLast(
    render => render.projectVersionId === subjectVersionId && render.status === 'ready',
  )
  if (!cut) throw new Refusal('CONFLICT', 'There is no finished cut of this version.')
  const earlier =
    !cut.reviewId && cuts.findLast(({ reviewId, projectId }) => reviewId && projectId === cut.projectId)
  store.run(
    'UPDATE creative_renders SET review_id = ? WHERE id = ? AND workspace_id = ?',
    id,
    cut.id,
    workspaceId,
  )
  const run = findRun(store, workspaceId, runId)
  // A series sees to the posts of its films itself.
  if (earlier && !run.program_id)
    followFilm(store, touch, workspaceId, earlier.mediaId!, {
      mediaId: cut.mediaId!,
      title: briefOf(run).title,
    })
  const chosen = run.selected_render_id
  const isCurrent = cuts.some(
    ({ id, projectVersionId }) =>
      id === chosen && candidatesOf(store, runId).some(({ versionId }) => versionId === projectVersionId),
  )
  // The revision stays: the screen may go on with the one that it read.
  if (!isCurrent) changeRun(store, runId, { selected_render_id: cut.id }, { raises: false })
}
