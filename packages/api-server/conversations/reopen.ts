import { happened } from '../happenings/happening.ts'
import type { Store, Touch } from '../store/store.ts'
import { type ConversationRow, isClosed } from './conversation.ts'
import { roomOf } from './room.ts'

/** Whoever speaks where the work had ended takes it up again. */
export function reopen(store: Store, touch: Touch, conversation: ConversationRow) {
  roomOf(conversation.kind).reopen?.(store, touch, conversation)
  if (!isClosed(conversation)) return
  store.run(`UPDATE conversations SET stage = 'Reopened' WHERE id = ?`, conversation.id)
  happened(store, touch, 'initiative', 'reopened', conversation)
}
