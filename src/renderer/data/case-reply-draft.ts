import type { CaseEvent, CaseRecord } from '@quorvane/api-server'
import { payloadOf, readAction } from '@quorvane/operating-contracts'
import { textOf } from './loose.ts'

/** The answer that a case offers to the reply field. */
export interface ReplySeed {
  id: string
  content: string
  origin: 'agent' | 'human'
}

/**
 * The saved draft that was not sent yet; else what the support agent suggested since the last reply. What was
 * delivered never comes back.
 */
export function selectCaseReplyDraft(
  events: readonly CaseEvent[],
  actionRows: CaseRecord['actionRows'],
  suggestions: CaseRecord['suggestions'],
  pendingDraftEventId: string | null | undefined,
): ReplySeed | null {
  const replies = events
    .filter(({ kind, metadata }) => kind === 'draft' && metadata.kind === 'send_reply')
    .toSorted((a, b) => Date.parse(b.createdAt) - Date.parse(a.createdAt))
  const sent = actionRows.flatMap(({ id, status, payload }) => {
    const asked = payloadOf(readAction('act_on_case', payload), 'act_on_case')?.toolInput
    return status === 'Executed' && asked?.command.kind === 'send_reply'
      ? { id, draftEventId: asked.draftEventId }
      : []
  })
  const consumed = new Set(sent.map(({ draftEventId }) => draftEventId))
  const candidate = replies.find(({ id }) => id === pendingDraftEventId) ?? replies[0]
  if (candidate && !consumed.has(candidate.id))
    return {
      id: candidate.id,
      content: textOf(candidate.metadata.content) ?? candidate.body,
      origin: candidate.authorType === 'agent' ? 'agent' : 'human',
    }
  const delivered = new Set<unknown>(sent.map(({ id }) => id))
  const receipts = events.filter(
    ({ kind, metadata }) => kind === 'action_receipt' && delivered.has(metadata.actionId),
  )
  const handled = Math.max(0, ...[...replies, ...receipts].map(({ createdAt }) => Date.parse(createdAt)))
  const suggestion = suggestions.find(({ createdAt }) => Date.parse(createdAt) > handled)
  return suggestion ? { id: suggestion.id, content: suggestion.content, origin: 'agent' } : null
}
