import { type ConversationRow, nameOf } from '../conversations/conversation.ts'
import type { RunStatus } from '../records.ts'
import type { Store } from '../store/store.ts'
import { lastReply } from '../turns/last-reply.ts'
import { tasksToBuild } from '../work/plan.ts'
import { buildStatus, LATEST_RUN } from './build-status.ts'
import { planChangeWaits, waitsFor } from './may-begin.ts'
import type { BuildAgent, InitiativeBuild } from './records.ts'

type Row = Pick<
  ConversationRow,
  'id' | 'title' | 'objective' | 'task_id' | 'completed_at' | 'cancelled_at' | 'activity'
> & { run_status: RunStatus | null }

export function initiativeBuilds(store: Store, missionId: string): InitiativeBuild[] {
  const builds = store.all<Row>(
    `SELECT b.id, b.title, b.objective, b.task_id, b.completed_at, b.cancelled_at, b.activity, ${LATEST_RUN}
     FROM conversations b WHERE b.initiative_id = ? ORDER BY b.rowid`,
    missionId,
  )
  const isHeld = planChangeWaits(store, missionId)
  return builds.map(build => {
    const tasks = build.task_id ? tasksToBuild(store, build.task_id) : []
    const hasEnded = !!(build.completed_at || build.cancelled_at)
    const inStatus = (status: string) => tasks.filter(task => task.status === status)
    return {
      id: build.id,
      title: nameOf(build),
      status: buildStatus(build),
      runStatus: build.run_status,
      held: isHeld && !hasEnded && !isUnderWay(build.run_status),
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
