import type { ConversationRow } from '../conversations/conversation.ts'
import { roomOf } from '../conversations/room.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import type { Home, Runners } from './runners.ts'

const OFFERS = {
  cloud: {
    reason: 'SESSION_CAN_CONTINUE_IN_CLOUD',
    message: 'This conversation ran on your Mac, which is not connected. Continue in the cloud?',
    without:
      'What this agent changed lies on your own computer, which is not connected. Continue in the cloud without it?',
  },
  desktop: {
    reason: 'SESSION_CAN_CONTINUE_ON_MAC',
    message: 'This conversation ran in the cloud, where no runner is connected. Continue on this Mac?',
    without:
      'What this agent changed lies on another computer, which is not connected. Continue on this one without it?',
  },
} as const

/** For a turn that began by itself. */
export const CHANGES_ELSEWHERE =
  'What this agent changed lies on another computer. Open Quorvane there, or go on here without it.'

/** Where its next turn belongs. Once the founder moved it elsewhere, no device is its own until one takes it up. */
export const homeOf = (store: Store, conversation: ConversationRow): Home & { isBound: boolean } => ({
  ...conversation,
  isBound:
    !!conversation.agent_session_device && !!roomOf(conversation.kind).hasChangesThere?.(store, conversation),
})

/**
 * An agent that began in the cloud or on the founder's Mac moves to the other only when the founder says so; one that
 * left changes on its device moves to no other device without that.
 */
export function requireSameDevice(
  { store, runners }: { store: Store; runners: Runners },
  accountId: string,
  conversation: ConversationRow,
) {
  const next = runners.deviceOf(accountId, conversation)
  if (!next || next.deviceId === conversation.agent_session_device) return
  const { message, without, reason } = OFFERS[next.kind]
  if (homeOf(store, conversation).isBound) throw new Refusal('PRECONDITION_FAILED', without, reason)
  if (conversation.agent_session && next.kind !== conversation.device)
    throw new Refusal('PRECONDITION_FAILED', message, reason)
}
