import type { WorkDocument } from './work-document.ts'

export type { GoalState, WorkDocument } from './work-document.ts'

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
