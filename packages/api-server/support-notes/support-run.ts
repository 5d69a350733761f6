import { builtInOf } from '@quorvane/operating-contracts'
import { automationOf, configOf } from '../automations/automation.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import type { Store } from '../store/store.ts'

/** Whether the built-in support agent works in this conversation. */
export function isSupportRun(store: Store, conversation: ConversationRow): boolean {
  const automation = automationOf(store, conversation)
  return automation !== undefined && builtInOf(configOf(automation)) === 'support'
}
