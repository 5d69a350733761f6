import type { InsightPeriod, PostIntent, SocialAccount } from '@quorvane/operating-contracts'

export type { SocialProfile } from '../integrations/zernio/accounts.ts'

export interface SocialAccountsState {
  /** Whether something is connected that publishes. */
  connected: boolean
  connectionId: string | null
  /** The service's profile through which the company publishes; none until it is chosen. */
  profileId: string | null
  /** Of the choice of accounts. */
  revision: number | null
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
  /** The initiative that it was written for. */
  missionId: string | null
  revision: number
  status: PostStatus
  reason: string | null
  lastError: string | null
  createdAt: string
  approvedAt: string | null
  cancelledAt: string | null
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

export interface PostMetric {
  /** views, impressions, reach, likes, comments, shares, saves, clicks, or another word of the network's. */
  id: string
  /** "available", or there is no number. */
  status: string
  value: number | null
}

export interface PostReading {
  /** The post's age when it was read. */
  ageDays: number
  capturedAt: string
  status: string
  metrics: PostMetric[]
}

/** One published post on one account. */
export interface SocialResultRow {
  postId: string
  destinationId: string
  accountId: string
  accountLabel: string
  platform: string
  postUrl: string | null
  publishedAt: string | null
  text: string
  mediaKind: SocialPost['mediaKind']
  /** As a multiple of what comparable posts earned; none while there is no verdict. */
  versusPool: number | null
  readings: PostReading[]
}

/** A post on one of the company's accounts that wasn't made here. */
export interface OutsidePost {
  id: string
  text: string
  mediaKind: SocialPost['mediaKind']
  platform: string
  accountLabel: string
  postUrl: string | null
  publishedAt: string
  /** When its numbers were read. */
  observedAt: string
  metrics: PostMetric[]
}

/** What each channel brought, by the company's own metrics. */
export interface ChannelResults {
  /** "none": no metric tells channels apart. "unavailable": `note` says why. */
  state: 'none' | 'unavailable' | 'available'
  period: InsightPeriod
  note: string | null
  metrics: { id: string; label: string; format: string; currency: string | null; unit: string | null }[]
  channels: { key: string; label: string; values: Record<string, number | null> }[]
  /** In whole cents, by the key of a channel; none when no ads ran. */
  spend: { currency: string; byChannel: Record<string, number> } | null
}

export interface PostIssue {
  message: string
  accountId: string | null
}

export type ProposePostResult =
  { status: 'refused'; issues: PostIssue[] } | { status: 'proposed'; postId: string }
