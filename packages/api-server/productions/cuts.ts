import { randomUUID } from 'node:crypto'
import { type VideoDocument, videoDocument } from '@quorvane/operating-contracts'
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

/**
 * What was rendered of a video, and found in it, holds while it shows the same film, and again once it is changed back. What
 * the founder notes in its brief is for its agent, who goes on from there.
 */
export function keepCuts(store: Store, workspaceId: string, projectId: string, before: VideoDocument) {
  const project = findProject(store, workspaceId, projectId)
  const document = documentOf(project)
  const cut = store.get<RenderRow>(
    `SELECT * FROM creative_renders WHERE project_id = ? AND status = 'ready' ORDER BY rowid DESC LIMIT 1`,
    projectId,
  )
  const isStill = (one: VideoDocument) => isSameFilm(one, document) && one.brief === document.brief
  const version = isStill(before)
    ? versionOf(projectId, before.revision)
    : cut && isStill(videoDocument.parse(JSON.parse(cut.document))) && cut.project_version_id
  if (!version) return
  const change = [versionOf(projectId, document.revision), project.run_id, version]
  store.run(
    'UPDATE creative_renders SET project_version_id = ? WHERE run_id = ? AND project_version_id = ?',
    ...change,
  )
  store.run(
    `UPDATE creative_reviews SET review = json_set(review, '$.subjectVersionId', ?)
     WHERE run_id = ? AND review ->> '$.subjectVersionId' = ?`,
    ...change,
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
