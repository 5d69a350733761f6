import { builtInOf } from '@quorvane/operating-contracts'
import type { ConversationRow } from '../conversations/conversation.ts'
import type { Store } from '../store/store.ts'
import { lastReply } from '../turns/last-reply.ts'
import { automationOf, configOf } from './automation.ts'

/** What the brief agent says at the end of a run is the brief; talk about it afterwards is none. Answers whether it was. */
export function keepBrief(store: Store, conversation: ConversationRow, runId: string): boolean {
  const text = lastReply(store, conversation.id)
  if (!text) return false
  const automation = automationOf(store, conversation)
  const config = automation && configOf(automation)
  if (!config || builtInOf(config) !== 'brief' || config.kind !== 'scheduled') return false
  return !!store.run(
    `INSERT INTO briefs (id, workspace_id, cadence, text, to_mail, created_at) SELECT ?, ?, ?, ?, ?, ?
     WHERE NOT EXISTS (SELECT 1 FROM runs WHERE conversation_id = ? AND id <> ? AND status = 'Completed')`,
    runId,
    conversation.workspace_id,
    config.brief!.cadence,
    text,
    config.brief!.email ? 1 : 0,
    store.now().toISOString(),
    conversation.id,
    runId,
  )
}
