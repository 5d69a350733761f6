import { conversationById } from '../conversations/conversation.ts'
import { settle } from '../notifications/notify.ts'
import type { Store, Touch } from '../store/store.ts'
import { endTurn } from './end-turn.ts'

/** Ends the open turns of a conversation. What the agent of a closed one waited for needs no answer any more. */
export function stopTurns(store: Store, touch: Touch, conversationId: string, by: 'founder' | 'close') {
  const open = store.all<{ id: string }>(
    'SELECT id FROM runs WHERE conversation_id = ? AND finished_at IS NULL',
    conversationId,
  )
  for (const { id } of open) endTurn(store, touch, id, { status: 'Stopped', by })
  if (by === 'close')
    settle(store, touch, conversationById(store, conversationId).workspace_id, conversationId)
}
