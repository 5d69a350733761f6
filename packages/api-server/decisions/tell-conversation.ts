import { actionName } from '@quorvane/operating-contracts'
import { conversationById, nameOf } from '../conversations/conversation.ts'
import { addEvent } from '../conversations/events.ts'
import { roomOf } from '../conversations/room.ts'
import type { Store, Touch } from '../store/store.ts'
import { tellDecision } from '../turns/tell-decision.ts'
import type { ActionRow } from './action-row.ts'

interface News {
  /** "Approved", "Rejected" and the like. */
  what: string
  text?: string | null
  /** The agent goes on from here, hears of it with its next turn, or hears of what comes of it instead. */
  agent: 'goes on' | 'hears later' | 'hears the outcome'
}

/** What became of a proposal, in the conversation that it came from. */
export function tellConversation(store: Store, touch: Touch, action: ActionRow, { what, text, agent }: News) {
  const { id, workspace_id: workspaceId, mission_id: missionId } = action
  touch({ workspaceId, entity: 'action', id, missionId })
  if (!missionId) return
  const conversation = conversationById(store, missionId)
  const event = { title: `${what}: ${actionName(action.type)}`, description: text }
  if (action.proposer_id) {
    // A Build goes on from the answer, whichever it is: its task is still to be built.
    tellDecision(store, touch, action.proposer_id, event)
    event.title += ` from the Build “${nameOf(conversationById(store, action.proposer_id))}”`
  }
  if (agent === 'hears the outcome') addEvent(store, conversation, { ...event, type: 'approval' })
  else tellDecision(store, touch, missionId, event, agent === 'goes on')
  touch({ workspaceId, entity: roomOf(conversation.kind).entity, id: missionId })
}
