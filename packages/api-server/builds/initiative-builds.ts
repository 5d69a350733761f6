import { nameOf } from '../conversations/conversation.ts'
import type { RunStatus } from '../records.ts'
import type { Store } from '../store/store.ts'
import { lastReply } from '../turns/last-reply.ts'
import { openRun } from '../turns/speak.ts'
import { tasksToBuild } from '../work/plan.ts'
import { buildStatus, IS_OPEN, LATEST_RUN, LATEST_STATUS } from './build-status.ts'
import { planChangeWaits, waitsFor } from './may-begin.ts'
import { BUILD, BUILDS, type BuildRow, hasEnded } from './own-record.ts'
import type { BuildAgent, InitiativeBuild } from './records.ts'

type Row = BuildRow & { run_status: RunStatus | null }

export function initiativeBuilds(store: Store, missionId: string): InitiativeBuild[] {
  const builds = store.all<Row>(
    `SELECT ${BUILD}, ${LATEST_RUN} FROM ${BUILDS} WHERE b.initiative_id = ? ORDER BY b.rowid`,
    missionId,
  )
  const isHeld = planChangeWaits(store, missionId)
  return builds.map(build => {
    const tasks = build.task_id ? tasksToBuild(store, build.task_id) : []
    const inStatus = (status: string) => tasks.filter(task => task.status === status)
    return {
      id: build.id,
      title: nameOf(build),
      status: buildStatus(build),
      runStatus: build.run_status,
      held: isHeld && !hasEnded(build) && !openRun(store, build.id),
      blocked: inStatus('blocked').map(task => task.title),
      waitsFor: waitsFor(store, build),
      done: inStatus('done').length,
      total: tasks.length,
      currentTask: inStatus('in_progress')[0]?.title ?? null,
      latestReply: lastReply(store, build.id) ?? null,
      agents: JSON.parse(build.activity) as BuildAgent[],
    }
  })
}

/** Without those whose prompt or plan change the decision queue shows. */
export const buildsAwaitingReply = (store: Store, workspaceId: string) =>
  store
    .all<Pick<BuildRow, 'id' | 'title' | 'objective'> & { initiative_id: string | null }>(
      `SELECT b.id, b.title, b.objective, b.initiative_id FROM ${BUILDS} WHERE own.workspace_id = ?
         AND ${IS_OPEN} AND ${LATEST_STATUS} = 'AwaitingInput' ORDER BY b.rowid`,
      workspaceId,
    )
    .filter(
      ({ id, initiative_id }) =>
        !openRun(store, id) && !(initiative_id && planChangeWaits(store, initiative_id)),
    )
