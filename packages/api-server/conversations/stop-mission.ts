import { inConversation } from '../trpc.ts'
import { stopTurns } from '../turns/stop-turns.ts'
import type { QueuedMessage } from './records.ts'
import { queuedOf } from './transcript.ts'

/** Ends the turn and hands back what it had not read yet. */
export const stopMission = inConversation.mutation(
  ({ ctx: { store, runners, account, conversation } }): { discarded: QueuedMessage[] } => {
    const { discarded, stopped } = store.write(touch => {
      const discarded = queuedOf(store, conversation.id)
      store.run('DELETE FROM messages WHERE conversation_id = ? AND queued = 1', conversation.id)
      return { discarded, stopped: stopTurns(store, touch, conversation.id, 'founder') }
    })
    runners.cancel(account.id, stopped)
    return { discarded }
  },
)
