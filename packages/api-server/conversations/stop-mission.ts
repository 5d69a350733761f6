import { inConversation } from '../trpc.ts'
import { stopTurns } from '../turns/stop-turns.ts'
import { queuedOf, takeBack } from './queue.ts'
import type { QueuedMessage } from './records.ts'

/** Ends the turn and hands back what the founder said and it had not read yet. */
export const stopMission = inConversation.mutation(
  ({ ctx: { store, conversation } }): { discarded: QueuedMessage[] } =>
    store.write(touch => {
      const discarded = queuedOf(store, conversation.id)
      takeBack(
        store,
        touch,
        conversation,
        discarded.map(message => message.id),
      )
      stopTurns(store, touch, conversation.id, 'founder')
      return { discarded }
    }),
)
