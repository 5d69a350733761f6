/*
 * Writes what a rendered and reviewed cut would leave behind: a video project with one scene, a
 * render marked ready, and a final review that is then accepted. The project is either created for
 * the run or, if a candidate is named, saved over that one. Everything from the project to the
 * acceptance happens inside one store write, and the project's id is returned.
 */
import { randomUUID } from 'node:crypto'
import { newVideoDocument, newVideoScene } from '@quorvane/operating-contracts'
import { versionOf } from '../productions/candidates.ts'
import { accept } from '../productions/confirm-review.ts'
import { saveReview } from '../productions/reviews.ts'
import { briefOf, findRun } from '../productions/run.ts'
import type { Store } from '../store/store.ts'
import { createProject, saveProject } from '../video/project.ts'

/** Gives a production its accepted cut, without a device that renders it: of another candidate, or the one named. */
export function finishProduction(
  store: Store,
  workspaceId: string,
  runId: string,
  mediaId: string,
  candidateId?: string,
): string {
  const brief = briefOf(findRun(store, workspaceId, runId))
  return store.write(touch => {
    const made = {
      ...newVideoDocument(brief.title, '9:16'),
      scenes: [{ ...newVideoScene(randomUUID(), 1), mediaIds: [mediaId], selectedMediaId: mediaId }],
    }
    const projectId = candidateId ?? createProject(store, touch, workspaceId, made, runId)
    // Saving an existing project returns the document with its current revision, while a new
    // project keeps the one in `made`.
    const document = candidateId ? saveProject(store, touch, workspaceId, projectId, made) : made
    // The render and the review both carry this version id, which ties the verdict to this exact
    // cut. It must therefore be worked out after the project is saved.
    const subjectVersionId = versionOf(projectId, document.revision)
    store.insert('creative_renders', {
      id: randomUUID(),
      workspace_id: workspaceId,
      run_id: runId,
      project_id: projectId,
      project_version_id: subjectVersionId,
      document: JSON.stringify(document),
      status: 'ready',
      media_id: mediaId,
      created_at: store.now().toISOString(),
    })
    // Each criterion of the brief gets a passing finding, so the satisfactory decision has no gap.
    const review = saveReview(store, workspaceId, {
      version: 1,
      revision: 0,
      title: 'Review of the cut',
      runId,
      subjectVersionId,
      stage: 'final',
      inspectionReceiptIds: [],
      findings: brief.criteria.map(({ id }) => ({ criterionId: id, verdict: 'pass', note: 'Seen.' })),
      decision: 'satisfactory',
    })
    accept(store, touch, workspaceId, review)
    return projectId
  })
}
