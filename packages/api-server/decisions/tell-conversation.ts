import { actionName } from '@quorvane/operating-contracts'
import { conversationById, isClosed } from '../conversations/conversation.ts'
import { addEvent } from '../conversations/events.ts'
import { roomOf } from '../conversations/rooms.ts'
import type { Store, Touch } from '../store/store.ts'
import { tellDecision } from '../turns/tell-decision.ts'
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
  if (goesOn && !isClosed(mission)) return tellDecision(store, touch, mission, { title, description: text })
  addEvent(store, mission, { type: 'approval', title, description: text })
  touch({ workspaceId, entity: roomOf(mission.kind).entity, id: missionId })
}
