import type { WorkDocument } from '@quorvane/operating-contracts'

export type { GoalState, WorkDocument } from '@quorvane/operating-contracts'

/** An opportunity, a task or a conversation's goal. */
export interface WorkItem {
  id: string
  document: WorkDocument
  /** Part of an approved plan: what it asks for changes only by an approved plan change. */
  locked: boolean
  /** The discussion that it came from. */
  sourceDiscussionId: string | null
  createdAt: string
  updatedAt: string
}
