import type { ConversationRow } from '../conversations/conversation.ts'
import type { Store, Touch } from '../store/store.ts'
import { startTurn } from '../turns/speak.ts'
import { LATEST_RUN } from './build-status.ts'
import { mayBegin } from './may-begin.ts'

/** Lets the Builds of an initiative begin that waited for another task or for the founder's decision. */
export function beginFreeBuilds(store: Store, touch: Touch, initiativeId: string) {
  const waiting = store.all<ConversationRow & { run_status: string | null }>(
    `SELECT b.*, ${LATEST_RUN} FROM conversations b WHERE b.initiative_id = ? AND b.completed_at IS NULL
       AND EXISTS (SELECT 1 FROM messages m WHERE m.conversation_id = b.id AND m.queued = 1) ORDER BY b.rowid`,
    initiativeId,
  )
  // What failed or was stopped goes on when the founder says so.
  for (const build of waiting)
    if ([null, 'Completed'].includes(build.run_status) && mayBegin(store, build))
      startTurn(store, touch, build, 'free to begin')
}
