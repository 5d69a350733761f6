import { randomUUID } from 'node:crypto'
import { type ConversationRow, conversationById } from '../conversations/conversation.ts'
import type { Store, Touch } from '../store/store.ts'
import { touchConversation } from './touch-conversation.ts'

export interface Said {
  /** None for the system's own words. */
  userId: string | null
  content: string
  mediaIds?: string[]
}

/** Saves a message for the agent: it starts a turn, or waits while one is under way. */
export function speak(store: Store, touch: Touch, conversationId: string, said: Said, trigger = 'founder') {
  const conversation = conversationById(store, conversationId)
  const busy = hasOpenRun(store, conversationId)
  const at = store.now().toISOString()
  store.insert('messages', {
    id: randomUUID(),
    workspace_id: conversation.workspace_id,
    conversation_id: conversationId,
    role: 'User',
    user_id: said.userId,
    content: said.content,
    media_ids: JSON.stringify(said.mediaIds ?? []),
    queued: 1,
    created_at: at,
    updated_at: at,
  })
  if (busy) touchConversation(store, touch, conversation)
  else startTurn(store, touch, conversation, trigger)
}

export const hasOpenRun = (store: Store, conversationId: string) =>
  !!store.get('SELECT 1 FROM runs WHERE conversation_id = ? AND finished_at IS NULL', conversationId)

/** A turn takes every message that waits. */
export function startTurn(store: Store, touch: Touch, conversation: ConversationRow, trigger: string) {
  const id = randomUUID()
  store.insert('runs', {
    id,
    workspace_id: conversation.workspace_id,
    conversation_id: conversation.id,
    engine: conversation.engine,
    model: conversation.model,
    trigger_source: trigger,
    status: 'Queued',
    created_at: store.now().toISOString(),
  })
  store.run(
    'UPDATE messages SET queued = 0, run_id = ? WHERE conversation_id = ? AND queued = 1',
    id,
    conversation.id,
  )
  touchConversation(store, touch, conversation, id)
}
