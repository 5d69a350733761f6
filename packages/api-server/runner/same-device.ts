import type { ConversationRow } from '../conversations/conversation.ts'
import { Refusal } from '../refusal.ts'
import type { Runners } from './runners.ts'

const OFFERS = {
  cloud: {
    reason: 'SESSION_CAN_CONTINUE_IN_CLOUD',
    message: 'This conversation ran on your Mac, which is not connected. Continue in the cloud?',
  },
  desktop: {
    reason: 'SESSION_CAN_CONTINUE_ON_MAC',
    message: 'This conversation ran in the cloud, where no runner is connected. Continue on this Mac?',
  },
} as const

/** An agent that began in the cloud or on the founder's Mac moves to the other only when the founder says so. */
export function requireSameDevice(runners: Runners, accountId: string, conversation: ConversationRow) {
  if (!conversation.agent_session) return
  const other = runners.deviceOf(accountId, conversation)
  if (!other || other.kind === conversation.device) return
  const { message, reason } = OFFERS[other.kind]
  throw new Refusal('PRECONDITION_FAILED', message, reason)
}
