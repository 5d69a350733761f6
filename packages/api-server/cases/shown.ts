// Where an answer from the support source got lost, the conversation itself tells whether it happened.
import { type CaseCommand, caseAction } from '@quorvane/operating-contracts'
import type { Services } from '../context.ts'
import { settle } from '../decisions/execution.ts'
import type { SourceConversation } from '../integrations/tool-server/support-tools.ts'
import type { Touch } from '../store/store.ts'
import { messagesOfCase } from './case.ts'

export function hasHappened(
  command: CaseCommand,
  /** Whether a message was there before. */
  isKnown: (id: string) => boolean,
  { status, messages }: SourceConversation,
): boolean {
  if (command.kind === 'set_status') return status?.value === command.status
  return messages.some(
    ({ id, author, content }) =>
      !isKnown(id) && author !== 'customer' && content.trim() === command.content.trim(),
  )
}

/** Settles what an import shows to have happened, before the case itself takes it over. */
export function settleShown(
  services: Services,
  touch: Touch,
  place: { workspaceId: string; source: string },
  conversation: SourceConversation,
) {
  const { store } = services
  const open = store.all<{ id: string; payload: string; case_id: string }>(
    `SELECT e.id, a.payload, a.case_id FROM cases c JOIN actions a ON a.case_id = c.id
     JOIN executions e ON e.action_id = a.id AND e.state IN ('running', 'unconfirmed')
     WHERE c.workspace_id = ? AND c.source = ? AND c.external_id = ?`,
    place.workspaceId,
    place.source,
    conversation.id,
  )
  for (const { id, payload, case_id } of open) {
    const { toolInput } = caseAction.payload.parse(JSON.parse(payload))
    const known = new Set(messagesOfCase(store, case_id).map(message => message.id))
    if (hasHappened(toolInput.command, of => known.has(`${case_id} ${of}`), conversation))
      settle(services, touch, id, { state: 'succeeded', summary: '' }, 'source')
  }
}
