import type { ConversationRow } from '../conversations/conversation.ts'
import { nextMoment } from '../conversations/moment.ts'
import { roomOf } from '../conversations/room.ts'
import type { Store, Touch } from '../store/store.ts'

/** Marks a conversation as changed now; a Build also changes the initiative that it works for. */
export function touchConversation(store: Store, touch: Touch, row: ConversationRow) {
  const workspaceId = row.workspace_id
  nextMoment(store, row.id)
  store.run(
    'UPDATE conversations SET changed = (SELECT max(changed) + 1 FROM conversations) WHERE id = ?',
    row.id,
  )
  touch({ workspaceId, entity: roomOf(row.kind).entity, id: row.id, missionId: row.initiative_id })
  if (row.initiative_id) touch({ workspaceId, entity: 'mission', id: row.initiative_id })
}
