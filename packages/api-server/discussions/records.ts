import type { Surface } from '../conversations/records.ts'
import type { RunStatus } from '../records.ts'

export interface DiscussionSummary {
  id: string
  title: string
  /** Sent back with the next change. */
  updatedAt: string
  runStatus: RunStatus | null
  pendingPrompts: number
  archived: boolean
  lastReply: string | null
  surface: Surface | null
}

export interface DiscussionPage {
  /** Newest first. */
  items: DiscussionSummary[]
  /** Null on the last page. */
  nextCursor: string | null
}
