import type { Store, Touch } from '../store/store.ts'
import { startTurn } from '../turns/speak.ts'
import { IS_OPEN, LATEST_STATUS } from './build-status.ts'
import { mayBegin } from './may-begin.ts'
import { BUILD, BUILDS, type BuildRow } from './own-record.ts'

/** Lets the Builds begin that waited for the founder's decision or for a task, which may be any of the company's. */
export function beginFreeBuilds(store: Store, touch: Touch, workspaceId: string) {
  // Stopping hands back the founder's words, so any that wait now were said to go on. What Quorvane had to tell
  // waits through a stop, and is no reason to start again.
  const waiting = store.all<BuildRow>(
    `SELECT ${BUILD} FROM ${BUILDS} WHERE own.workspace_id = ? AND b.initiative_id IS NOT NULL AND ${IS_OPEN}
       AND NOT EXISTS (SELECT 1 FROM runs r WHERE r.conversation_id = b.id AND r.finished_at IS NULL)
       AND EXISTS (SELECT 1 FROM messages m WHERE m.conversation_id = b.id AND m.queued = 1
         AND (m.user_id IS NOT NULL OR ${LATEST_STATUS} IS NOT 'Stopped')) ORDER BY b.rowid`,
    workspaceId,
  )
  for (const build of waiting) if (mayBegin(store, build)) startTurn(store, touch, build, 'free to begin')
}
