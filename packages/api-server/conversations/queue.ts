// What the founder said and no turn has taken yet. Quorvane's own words to the agent wait beside it, but they are
// nobody's to take back: the agent hears them with its next turn, whatever is stopped meanwhile.
import type { Store, Touch } from '../store/store.ts'
import type { ConversationRow } from './conversation.ts'
import type { QueuedMessage } from './records.ts'
import { roomOf } from './room.ts'

/** The message `m` is what the founder began its conversation with: without it, what waits would never begin. */
export const IS_TASK = 'm.id IS (SELECT opened_with FROM conversations WHERE id = m.conversation_id)'

/** In the order they were sent. */
export const queuedOf = (store: Store, conversationId: string): QueuedMessage[] =>
  store.all(
    `SELECT id, content, created_at AS createdAt FROM messages m
     WHERE conversation_id = ? AND queued = 1 AND user_id IS NOT NULL AND NOT ${IS_TASK} ORDER BY rowid`,
    conversationId,
  )

/** Says how many of them still waited. */
export function takeBack(store: Store, touch: Touch, conversation: ConversationRow, ids: string[]): number {
  const taken = store.run(
    `DELETE FROM messages AS m WHERE conversation_id = ? AND queued = 1 AND user_id IS NOT NULL AND NOT ${IS_TASK}
       AND id IN (SELECT value FROM json_each(?))`,
    conversation.id,
    JSON.stringify(ids),
  )
  const { id, workspace_id: workspaceId, kind } = conversation
  if (taken) touch({ workspaceId, entity: roomOf(kind).entity, id })
  return taken
}
