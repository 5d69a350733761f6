import { changeRuleAction, operationAction } from '@quorvane/operating-contracts'
import type { ConversationRow } from '../conversations/conversation.ts'
import { roomOf } from '../conversations/room.ts'
import type { ActionRow } from './action-row.ts'

/** Whether the agent of a conversation goes on from the founder's no, or hears of it only with its next turn. */
export const goesOnFrom = ({ kind }: ConversationRow, action: ActionRow) =>
  action.ending === 'turned down' && !!roomOf(kind).goesOnFrom?.(action)

/**
 * Why something was turned down is mostly how it should be instead, also of a whole plan, and nothing else would let its agent
 * go on from it in time: an automation's next run, or the founder's look at a Build, may be a week away, when the day that
 * they named is over. No work waits for a rule. An operation is for somebody who may be told already that it was done, in
 * words that lie ready to be sent.
 */
export const leavesWork = ({ type, rejection_reason: why }: ActionRow) =>
  type === operationAction.type || (!!why && type !== changeRuleAction.type)
