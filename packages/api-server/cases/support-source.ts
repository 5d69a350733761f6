import type { CaseCommand } from '@quorvane/operating-contracts'
import type { Replied } from '../integrations/tool-server/ask-once.ts'
import type { ConversationPage, SourceConversation } from '../integrations/tool-server/support-tools.ts'
import type { SourceStatus } from './records.ts'

/** A system in which customers write to the company, while it is open. */
export interface SupportSource {
  /** What it lets be done at this moment. */
  can: { reply: { maxLength: number } | null; statuses: SourceStatus[] }
  /** What changed since the cursor, with its whole conversations; and which letters, old ones too, the founder calls no case. */
  page(cursor: string | null): Promise<ConversationPage & { noCases?: string[] }>
  conversation(id: string): Promise<SourceConversation>
  carryOut(on: SourceConversation, command: CaseCommand, requestKey: string): Promise<Replied>
}
