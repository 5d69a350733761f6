import { addEvent, type NewEvent } from '../conversations/events.ts'
import type { Store, Touch } from '../store/store.ts'
import { saveForLater, speak } from './speak.ts'

/**
 * Tells the agent what the founder decided, so that it goes on from there; or, where there is nothing to go on with,
 * whenever its next turn begins. The stream shows it once, as an event.
 */
export function tellDecision(
  store: Store,
  touch: Touch,
  conversation: { id: string; workspace_id: string },
  event: Omit<NewEvent, 'id' | 'type'>,
  goesOn = true,
) {
  const { title, description } = event
  const said = { userId: null, content: description ? `${title}. ${description}` : title }
  const id = goesOn
    ? speak(store, touch, conversation.id, said, 'decision')
    : saveForLater(store, conversation, said)
  addEvent(store, conversation, { ...event, id, type: 'approval' })
}
