import { type ConversationRow, nameOf } from '../conversations/conversation.ts'
import type { RunStatus } from '../records.ts'
import type { Store } from '../store/store.ts'
import { lastReply } from '../turns/end-turn.ts'
import { buildStatus, LATEST_RUN } from './build-status.ts'
import { planChangeWaits, unfinishedBefore } from './may-begin.ts'
import type { BuildAgent, InitiativeBuild } from './records.ts'

type Row = Pick<
  ConversationRow,
  'id' | 'workspace_id' | 'title' | 'objective' | 'task_id' | 'completed_at' | 'activity'
> & { run_status: RunStatus | null }
interface Task {
  id: string
  title: string
  status: string
}

export function initiativeBuilds(store: Store, missionId: string): InitiativeBuild[] {
  const builds = store.all<Row>(
    `SELECT b.id, b.workspace_id, b.title, b.objective, b.task_id, b.completed_at, b.activity, ${LATEST_RUN}
     FROM conversations b WHERE b.initiative_id = ? ORDER BY b.rowid`,
    missionId,
  )
  const isHeld = planChangeWaits(store, missionId)
  return builds.map(build => {
    const tasks = build.task_id ? tasksUnder(store, build.workspace_id, build.task_id) : []
    const inStatus = (status: string) => tasks.filter(task => task.status === status)
    return {
      id: build.id,
      title: nameOf(build),
      status: buildStatus(build.completed_at, build.run_status),
      runStatus: build.run_status,
      held: isHeld && !build.completed_at && !isOpen(build.run_status),
      blocked: [
        ...(build.task_id && !build.run_status && unfinishedBefore(store, build.task_id).length
          ? [nameOf(build)]
          : []),
        ...inStatus('blocked').map(task => task.title),
      ],
      done: inStatus('done').length,
      total: tasks.length,
      currentTask: inStatus('in_progress')[0]?.title ?? null,
      latestReply: lastReply(store, build.id) ?? null,
      agents: JSON.parse(build.activity) as BuildAgent[],
    }
  })
}

const isOpen = (status: RunStatus | null) => ['Queued', 'Running', 'AwaitingInput'].includes(status ?? '')

/** The task a Build was started for and what lies below it. */
const tasksUnder = (store: Store, workspaceId: string, taskId: string) =>
  store.all<Task>(
    `WITH RECURSIVE below (id) AS (SELECT ? UNION SELECT t.id FROM work_items t JOIN below b
       ON t.parent_id = b.id)
     SELECT t.id, json_extract(t.document, '$.title') AS title, t.status FROM work_items t JOIN below USING (id)
     WHERE t.workspace_id = ? AND t.status <> 'cancelled' ORDER BY t.rowid`,
    taskId,
    workspaceId,
  )
