import { type AutomationConfig, builtInOf } from '@quorvane/operating-contracts'
import type { Store } from '../store/store.ts'

/** Whether the built-in support agent works in this conversation. */
export function isSupportRun(store: Store, conversationId: string): boolean {
  const automation = store.get<{ config: string }>(
    'SELECT a.config FROM automations a JOIN conversations c ON c.automation_id = a.id WHERE c.id = ?',
    conversationId,
  )
  return (
    automation !== undefined && builtInOf(JSON.parse(automation.config) as AutomationConfig) === 'support'
  )
}
