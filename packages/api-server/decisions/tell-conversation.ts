import { actionReference, changeRuleAction, generateMediaAction } from '@quorvane/operating-contracts'
import { owesTurn } from '../builds/tell-initiative.ts'
import { type ConversationRow, conversationById, nameOf } from '../conversations/conversation.ts'
import { addEvent } from '../conversations/events.ts'
import { roomOf } from '../conversations/room.ts'
import { isInitiative } from '../initiatives/own-record.ts'
import { programOfPost } from '../programs/slot.ts'
import type { Store, Touch } from '../store/store.ts'
import { eventOf, type News, tellAgent } from '../turns/tell-agent.ts'
import { type ActionRow, CANCELLED, CANCELLED_LATE } from './action-row.ts'

interface Outcome extends Pick<News, 'what' | 'text'> {
  /** The agent goes on from here, hears of it with its next turn, or hears of what comes of it instead. */
  agent: 'goes on' | 'hears later' | 'hears the outcome'
}

/**
 * Why that was rejected is mostly how it should be instead, also of a whole plan, and nothing else would let its agent go on
 * from it in time: an automation's next run, or the founder's look at a Build, may be a week away, when the day that they
 * named is over. No work waits for a rule, but in a discussion it is what the founder asked for.
 */
const isItsWork = ({ kind }: ConversationRow, { type, proposer_id }: ActionRow) =>
  !proposer_id &&
  (kind === 'discussion' ||
    ((isInitiative({ kind }) || kind === 'automation') && type !== changeRuleAction.type))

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
  // Nobody writes to the agent of a production: a no is all that it would ever hear of the take that it waits for.
  const isAnswer =
    conversation.kind === 'production' && action.type === generateMediaAction.type && what === 'Rejected'
  const isTakenBack = text === CANCELLED || text === CANCELLED_LATE
  const isCorrected =
    what === 'Rejected' && !!text && !isTakenBack && !program && isItsWork(conversation, action)
  const goesOn = agent === 'goes on' || isAnswer || isCorrected || owesTurn(store, missionId)
  if (agent === 'hears the outcome') addEvent(store, conversation, eventOf(news))
  else
    tellAgent(store, touch, missionId, news, {
      goesOn,
      isAsked: what === 'Changes asked' && !action.proposer_id,
    })
  touch({ workspaceId, entity: roomOf(conversation.kind).entity, id: missionId })
}
