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

/** A page of what Linear holds, before anything is copied. */
export interface LinearPreview {
  issues: {
    id: string
    /** The issue's key in Linear. */
    identifier: string
    title: string
    stateType: string
    /** How much of its description stays behind. */
    omittedDescriptionCharacters: number
  }[]
  connectionRevision: string
  nextCursor?: string
}

/** Ids of the issues. */
export interface LinearImportResult {
  imported: string[]
  alreadyImported: string[]
  /** No longer there, or in a state that work here can't have. */
  rejected: string[]
}
