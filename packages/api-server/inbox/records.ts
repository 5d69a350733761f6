import type { DirectMessage, NetworkComment } from '../integrations/zernio/inbox.ts'

export type InboxMessage = DirectMessage

export type InboxKind = 'conversation' | 'comments' | 'mention'

export interface InboxItem {
  threadId: string
  kind: InboxKind
  accountId: string
  accountLabel: string
  platform: string
  title: string
  preview: string
  at: string
  /** Somebody wrote, and nobody answered. */
  waiting: boolean
  hasDraft: boolean
  leadId: string | null
  caseId: string | null
}

export interface InboxList {
  /** The newest first. */
  items: InboxItem[]
  accounts: { id: string; platform: string; label: string }[]
  /** What could not be read; the rows are then as they were last known. */
  errors: string[]
  waiting: number
  /** Whether anything is connected that people could write to. */
  connected: boolean
}

export interface InboxComment extends Omit<NetworkComment, 'replies'> {
  canPrivateReply: boolean
  replies: InboxComment[]
}

export interface InboxDraft {
  text: string
  /** The comment that it answers; none for the post or the conversation itself. */
  target: string | null
}

export interface InboxThreadView {
  thread: {
    id: string
    kind: InboxKind
    state: 'open' | 'done'
    /** Who wrote; empty for the comments under a post. */
    participant: string
    platform: string
    accountLabel: string
    draft: InboxDraft | null
    draftRevision: number
    /** What an agent would make of it, such as "lead". */
    suggested: string | null
    why: string | null
    /** A reply that went out and isn't confirmed. */
    sending: {
      isUnderWay: boolean
      /** The network would know the same reply again, and keep it once. */
      canRepeat: boolean
    } | null
    leadId: string | null
    caseId: string | null
  }
  /** The post that was commented on. */
  post: string | null
  messages: InboxMessage[] | null
  comments: InboxComment[] | null
  mention: { author: string; createdAt: string; text: string; url: string | null } | null
  /** Why nobody can answer here. */
  limit: string | null
  connected: boolean
  /** Why this is only what was last known. */
  fault: string | null
  /** Private replies that may have gone out. */
  unconfirmed: { executionId: string; to: string; text: string }[]
}

export interface InboxReplyOutcome {
  /** "refused": it was certainly not sent. */
  status: 'sent' | 'refused' | 'unconfirmed' | 'sending'
  reason: string
}
