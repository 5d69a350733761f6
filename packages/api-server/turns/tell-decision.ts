import { addEvent, type NewEvent } from '../conversations/events.ts'
import type { Store, Touch } from '../store/store.ts'
import { speak } from './speak.ts'

/** Tells the agent what the founder decided, so that it goes on from there; the stream shows it once, as an event. */
export function tellDecision(
  store: Store,
  touch: Touch,
  conversation: { id: string; workspace_id: string },
  event: Omit<NewEvent, 'id' | 'type'>,
) {
  const { title, description } = event
  const content = description ? `${title}. ${description}` : title
  const id = speak(store, touch, conversation.id, { userId: null, content }, 'decision')
  addEvent(store, conversation, { ...event, id, type: 'approval' })
}
