// A task has one open Build: two would change the same files in the same folder.
import { replace } from '../decisions/propose.ts'
import { Refusal } from '../refusal.ts'
import type { Store, Touch } from '../store/store.ts'
import { tasksToBuild } from '../work/plan.ts'
import { IS_OPEN, LATEST_STATUS } from './build-status.ts'
import { BUILDS, buildById, hasEnded, settleBuild } from './own-record.ts'
import { proposalsToBuild } from './proposed-builds.ts'

export const openBuildOf = (store: Store, taskId: string) =>
  store.get<{ id: string }>(`SELECT id FROM builds own WHERE task_id = ? AND ${IS_OPEN}`, taskId)?.id

/** SQL: `above` is a task with all that it is a part of. */
export const WITH_ABOVE = `WITH RECURSIVE above (id) AS (SELECT ?
  UNION SELECT t.parent_id FROM work_items t JOIN above USING (id))`

/** What is a part of another task is built with that. */
export function requireNoOpenBuild(store: Store, taskId: string) {
  const near = store.all<{ task_id: string; stands: string | null }>(
    `${WITH_ABOVE} SELECT task_id, CASE ${LATEST_STATUS} WHEN 'Completed' THEN 'delivered' WHEN 'Failed' THEN 'stopped'
       WHEN 'Stopped' THEN 'stopped' END AS stands
     FROM ${BUILDS} WHERE task_id IN (SELECT id FROM above) AND ${IS_OPEN}`,
    taskId,
  )
  const isPartOf = (above: string) => tasksToBuild(store, above).some(({ id }) => id === taskId)
  const open = near.find(({ task_id }) => task_id === taskId || isPartOf(task_id))
  if (open)
    throw new Refusal(
      'CONFLICT',
      `Another Build is open for this task. ${open.stands ? `It has ${open.stands}, and goes on with the founder’s next message there.` : 'The work goes on there.'}`,
    )
}

/**
 * For a Build that begins or is reopened; proposals to build its task have nothing left to ask. Answers the design that
 * they named for it.
 */
export function takeTask(store: Store, touch: Touch, workspaceId: string, taskId: string) {
  requireNoOpenBuild(store, taskId)
  const proposals = proposalsToBuild(store, workspaceId, taskId)
  replace(store, touch, workspaceId, proposals)
  return proposals.find(({ payload }) => payload.design)?.payload.design?.id
}

export function reopenBuild(store: Store, touch: Touch, { id }: { id: string }) {
  const build = buildById(store, id)
  if (!hasEnded(build)) return
  if (build.task_id) takeTask(store, touch, build.workspace_id, build.task_id)
  settleBuild(store, touch, build, 'reopened')
}
