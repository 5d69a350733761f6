import type { OperatingSlug } from './baseline/baseline.ts'

export type { OperatingSlug }

/** Whose copy is in force: Quorvane's own, the founder's for all their companies, or this company's. */
export type OperatingScope = 'baseline' | 'account' | 'workspace'

/** Guidance that agents follow. */
export interface OperatingDocument {
  slug: OperatingSlug
  kind: 'rules' | 'skill'
  title: string
  /** The rooms whose agents follow it. */
  lanes: string[]
  scope: OperatingScope
  /** Opens the text's history; empty while Quorvane's own is in force. */
  id: string
  /** Sent back with a save at the same scope. */
  revision: string
  editable: boolean
  updatedAt: string | null
  editedBy: 'agent' | 'founder' | null
  /** Agents no longer follow it; its text begins with the day on which it was archived. */
  archived: boolean
}

export interface OperatingDocumentWithContent extends OperatingDocument {
  content: string
}
