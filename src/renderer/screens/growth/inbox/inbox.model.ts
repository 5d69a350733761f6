import type { InboxComment, InboxItem, InboxKind } from '@quorvane/api-server'
import type { InboxThreadRef } from '../../../data/inbox.data.ts'

export const INBOX_KIND_LABELS: Record<InboxKind, string> = {
  conversation: 'Messages',
  comments: 'Comments',
  mention: 'Mentions',
}
export const INBOX_KINDS = Object.keys(INBOX_KIND_LABELS) as InboxKind[]

export const inboxKind = (value: string | null): InboxKind | null =>
  INBOX_KINDS.find(kind => kind === value) ?? null

/** The address keeps what is looked at. */
export function inboxShown(items: readonly InboxItem[], query: URLSearchParams): InboxItem[] {
  const kind = inboxKind(query.get('kind'))
  const accountId = query.get('account')
  return items.filter(item => (!kind || item.kind === kind) && (!accountId || item.accountId === accountId))
}

export const inboxThreadPath = ({ threadId }: Pick<InboxItem, 'threadId'>) => `/growth/inbox/${threadId}`

/** A thread has an address by its id, and one by where it lives. */
export function threadInAddress(threadId: string | undefined, query: URLSearchParams): InboxThreadRef | null {
  if (threadId && threadId !== 'open') return { threadId }
  const kind = inboxKind(query.get('kind'))
  const accountId = query.get('account')
  const externalId = query.get('id')
  return kind && accountId && externalId ? { kind, accountId, externalId } : null
}

export const authorOf = ({ own, authorName, authorHandle }: InboxComment) =>
  own ? 'You' : authorName || authorHandle

export function findComment(comments: readonly InboxComment[], id: string): InboxComment | undefined {
  for (const comment of comments) {
    const found = comment.id === id ? comment : findComment(comment.replies, id)
    if (found) return found
  }
}
