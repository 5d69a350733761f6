import { actionName } from '@quorvane/operating-contracts'
import { conversationById, isClosed } from '../conversations/conversation.ts'
import { addEvent } from '../conversations/events.ts'
import type { Store, Touch } from '../store/store.ts'
import { speak } from '../turns/speak.ts'
import type { ActionRow } from './actions.ts'

interface News {
  /** "Approved", "Rejected" and the like. */
  what: string
  text?: string | null
  /** The agent goes on from here; otherwise it is only noted. */
  goesOn: boolean
}

/** What became of a proposal, in the conversation that it came from. */
export function tellConversation(
  store: Store,
  touch: Touch,
  action: ActionRow,
  { what, text, goesOn }: News,
) {
  const { id, workspace_id: workspaceId, mission_id: missionId } = action
  touch({ workspaceId, entity: 'action', id, missionId })
  if (!missionId) return
  const title = `${what}: ${actionName(action.type)}`
  const mission = conversationById(store, missionId)
  addEvent(store, mission, { type: 'approval', title, description: text })
  if (goesOn && !isClosed(mission))
    speak(store, touch, missionId, { userId: null, content: text ? `${title}. ${text}` : title }, 'decision')
  else touch({ workspaceId, entity: 'mission', id: missionId })
}
