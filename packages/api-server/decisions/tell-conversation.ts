import { actionReference } from '@quorvane/operating-contracts'
import { owesTurn } from '../builds/tell-initiative.ts'
import { conversationById, nameOf } from '../conversations/conversation.ts'
import { addEvent } from '../conversations/events.ts'
import { roomOf } from '../conversations/room.ts'
import { programOfPost } from '../programs/slot.ts'
import type { Store, Touch } from '../store/store.ts'
import { eventOf, type News, tellAgent } from '../turns/tell-agent.ts'
import type { ActionRow } from './action-row.ts'
import { goesOnFrom } from './goes-on-from.ts'

interface Outcome extends Pick<News, 'what' | 'text'> {
  /**
   * The agent goes on from here, hears of it with its next turn, or hears of what comes of it instead. From what was turned
   * down it goes on as its room says.
   */
  agent: 'goes on' | 'hears later' | 'hears the outcome'
}

/** What became of a proposal, in the conversation that it came from. */
export function tellConversation(
  store: Store,
  touch: Touch,
  action: ActionRow,
  { what, text, agent }: Outcome,
) {
  const { id, workspace_id: workspaceId, mission_id: missionId } = action
  touch({ workspaceId, entity: 'action', id, missionId })
  if (!missionId) return
  const conversation = conversationById(store, missionId)
  const name = actionReference(action.type, JSON.parse(action.payload))
  const news: News = { what, text, about: { kind: 'proposal', id, name } }
  if (action.proposer_id) {
    // A Build goes on from the answer, whichever it is: its task is still to be built.
    tellAgent(store, touch, action.proposer_id, news)
    const proposer = nameOf(conversationById(store, action.proposer_id))
    news.about!.name += ` from the Build “${proposer}”`
  }
  // Its film's agent hears why, and writes it anew: whoever else did so, too, would have the film posted twice.
  const program = what === 'Rejected' && programOfPost(store, id)
  if (program) news.about!.name += ` from the program “${program}”, whose films’ agents write its posts`
  const isItsOwn = !action.proposer_id && !program
  const goesOn =
    agent === 'goes on' || (isItsOwn && goesOnFrom(conversation, action)) || owesTurn(store, missionId)
  if (agent === 'hears the outcome') addEvent(store, conversation, eventOf(news))
  else
    tellAgent(store, touch, missionId, news, {
      goesOn,
      isAsked: what === 'Changes asked' && !action.proposer_id,
    })
  touch({ workspaceId, entity: roomOf(conversation.kind).entity, id: missionId })
}
