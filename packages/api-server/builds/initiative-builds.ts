import { nameOf } from '../conversations/conversation.ts'
import type { RunStatus } from '../records.ts'
import type { Store } from '../store/store.ts'
import { lastReply } from '../turns/last-reply.ts'
import { tasksToBuild } from '../work/plan.ts'
import { buildStatus, LATEST_RUN } from './build-status.ts'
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
      held: isHeld && !hasEnded(build) && !isUnderWay(build.run_status),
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

const isUnderWay = (status: RunStatus | null) => ['Queued', 'Running', 'AwaitingInput'].includes(status ?? '')
