import type { Store, Touch } from '../store/store.ts'
import { startTurn } from '../turns/speak.ts'
import { IS_OPEN } from './build-status.ts'
import { mayBegin } from './may-begin.ts'
import { BUILD, BUILDS, type BuildRow } from './own-record.ts'

/** Lets the Builds of an initiative begin that waited for another task or for the founder's decision. */
export function beginFreeBuilds(store: Store, touch: Touch, initiativeId: string) {
  const waiting = store.all<BuildRow>(
    `SELECT ${BUILD} FROM ${BUILDS} WHERE b.initiative_id = ? AND ${IS_OPEN}
       AND NOT EXISTS (SELECT 1 FROM runs r WHERE r.conversation_id = b.id AND r.finished_at IS NULL)
       AND EXISTS (SELECT 1 FROM messages m WHERE m.conversation_id = b.id AND m.queued = 1) ORDER BY b.rowid`,
    initiativeId,
  )
  // Stopping hands back what waited, so whatever waits now was said to go on, also after a failure.
  for (const build of waiting) if (mayBegin(store, build)) startTurn(store, touch, build, 'free to begin')
}
