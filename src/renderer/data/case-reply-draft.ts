import type { CaseEvent, CaseRecord } from '@quorvane/api-server'
import { recordOf, textOf } from './loose.ts'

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
  const sent = actionRows.filter(
    ({ status, payload }) =>
      status === 'Executed' && recordOf(recordOf(payload.toolInput).command).kind === 'send_reply',
  )
  const consumed = new Set(sent.map(({ payload }) => recordOf(payload.toolInput).draftEventId))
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
