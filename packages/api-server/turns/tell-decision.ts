import { type ConversationRow, conversationById, isClosed } from '../conversations/conversation.ts'
import { addEvent, type NewEvent } from '../conversations/events.ts'
import { roomOf } from '../conversations/room.ts'
import type { Store, Touch } from '../store/store.ts'
import { wasStopped } from './current-run.ts'
import { openRun, saveForLater, speak } from './speak.ts'
import { touchConversation } from './touch-conversation.ts'

/**
 * Tells the agent what the founder decided, so that it goes on from there; or, where there is nothing to go on with,
 * whenever its next turn begins. The stream shows it once, as an event.
 */
export function tellDecision(
  store: Store,
  touch: Touch,
  conversationId: string,
  event: Omit<NewEvent, 'id' | 'type'>,
  goesOn = true,
) {
  const conversation = conversationById(store, conversationId)
  const { title, description } = event
  const said = { userId: null, content: description ? `${title}. ${description}` : title }
  const id =
    goesOn && !rests(store, conversation)
      ? speak(store, touch, conversation.id, said, 'decision')
      : saveForLater(store, conversation, said)
  addEvent(store, conversation, { ...event, id, type: 'approval' })
  touchConversation(store, touch, conversation)
}

/** What the founder ended, stopped or switched off is taken up again by nothing but their own words. */
export const rests = (store: Store, conversation: ConversationRow) =>
  !openRun(store, conversation.id) &&
  (isClosed(conversation) ||
    wasStopped(store, conversation.id) ||
    !!roomOf(conversation.kind).isOff?.(store, conversation))
