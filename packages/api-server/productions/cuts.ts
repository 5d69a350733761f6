import { randomUUID } from 'node:crypto'
import { videoDocument } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { notFound, Refusal } from '../refusal.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import { idOf } from '../store/record-id.ts'
import type { Store, Touch } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { documentOf, findProject, isSameFilm } from '../video/project.ts'
import { candidatesOf, versionOf } from './candidates.ts'
import { type RenderRow, rendersOf } from './renders.ts'
import { type CreativeRunRow, findRun } from './run.ts'

/**
 * Has a device render a candidate as it stands now. One cut of a version is enough. What was written to be posted with the
 * cut before goes out with this one, too, unless it is written anew.
 */
export function orderCut(
  store: Store,
  touch: Touch,
  run: CreativeRunRow,
  projectId: string,
  postText?: string,
): string {
  const candidate = candidatesOf(store, run.id).find(({ id }) => id === projectId)
  if (!candidate) throw notFound('candidate')
  const { document, versionId } = candidate
  if (!document.scenes.length || document.scenes.some(({ selectedMediaId }) => !selectedMediaId))
    throw new Refusal('PRECONDITION_FAILED', 'Choose a take for every scene first.')
  touch({ workspaceId: run.workspace_id, entity: 'mission', id: run.id })
  const cuts = rendersOf(store, run.id).filter(cut => cut.projectId === projectId)
  const words = postText ?? cuts.at(-1)?.postText ?? null
  const known = cuts.find(cut => cut.projectVersionId === versionId && cut.status !== 'failed')
  if (known) {
    store.run('UPDATE creative_renders SET post_text = ? WHERE id = ?', words, known.id)
    return known.id
  }
  const id = randomUUID()
  store.insert('creative_renders', {
    id,
    workspace_id: run.workspace_id,
    run_id: run.id,
    project_id: projectId,
    project_version_id: versionId,
    document: JSON.stringify(document),
    status: 'queued',
    post_text: words,
    created_at: store.now().toISOString(),
  })
  store.callDevices({ workspaceId: run.workspace_id, work: id })
  return id
}

/** Changed back to what was rendered last, it needs no new cut: that is of this version, as is all that was found in it. */
export function returnToCut(store: Store, workspaceId: string, projectId: string) {
  const document = documentOf(findProject(store, workspaceId, projectId))
  const cut = store.get<RenderRow>(
    `SELECT * FROM creative_renders WHERE project_id = ? AND status = 'ready' ORDER BY rowid DESC LIMIT 1`,
    projectId,
  )
  if (!cut || !isSameFilm(videoDocument.parse(JSON.parse(cut.document)), document)) return
  const version = versionOf(projectId, document.revision)
  store.run('UPDATE creative_renders SET project_version_id = ? WHERE id = ?', version, cut.id)
  store.run(
    `UPDATE creative_reviews SET review = json_set(review, '$.subjectVersionId', ?)
     WHERE run_id = ? AND review ->> '$.subjectVersionId' = ?`,
    version,
    cut.run_id,
    cut.project_version_id,
  )
}

export const renderVideoProject = inWorkspace
  .input(
    z.object({
      projectId: idOf('video_projects'),
      runId: idOf('creative_runs'),
      expectedRevision: seenRevision,
    }),
  )
  .mutation(({ ctx: { store, workspace }, input }): void =>
    store.write(touch => {
      const run = findRun(store, workspace.id, input.runId)
      const candidate = candidatesOf(store, run.id).find(({ id }) => id === input.projectId)
      if (!candidate) throw notFound('candidate')
      requireCurrent(candidate.document.revision, input.expectedRevision)
      orderCut(store, touch, run, input.projectId)
    }),
  )
