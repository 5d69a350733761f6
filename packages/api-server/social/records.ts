import type { PostIntent, SocialAccount } from '@quorvane/operating-contracts'

export interface SocialAccountsState {
  /** Whether something is connected that publishes. */
  connected: boolean
  connectionId: string | null
  accounts: SocialAccount[]
  /** The accounts to which the company publishes. */
  selectedIds: string[]
}

export type PostStatus =
  | 'awaiting_approval'
  | 'scheduled'
  | 'submitting'
  | 'submitted'
  | 'published'
  | 'partial'
  | 'failed'
  /** Nobody knows whether it was published. */
  | 'uncertain'
  /** Its time passed while nothing could publish it. */
  | 'expired'
  | 'cancelled'
  | 'pending'

export interface PostDestination {
  id: string
  accountId: string
  platform: string
  label: string
  status: PostStatus
  publishedAt: string | null
  postUrl: string | null
  error: string | null
}

export interface SocialPost {
  id: string
  revision: number
  status: PostStatus
  reason: string | null
  lastError: string | null
  createdAt: string
  approvedAt: string | null
  scheduledAt: string | null
  /** Until then what failed may be published again. */
  retryableUntil: string | null
  mediaKind: 'video' | 'image' | 'none'
  /** The approval that it waits for. */
  action: { id: string; hash: string } | null
  /** The publishing of which the founder must say whether it took effect. */
  unconfirmedExecutionId: string | null
  intent: PostIntent
  destinations: PostDestination[]
}

export interface PostIssue {
  message: string
  accountId: string | null
}

export type ProposePostResult =
  { status: 'refused'; issues: PostIssue[] } | { status: 'proposed'; postId: string }
