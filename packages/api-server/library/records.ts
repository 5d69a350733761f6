export type LibrarySection = 'now' | 'books' | 'working'

/** One document of the company's library. */
export interface LibraryDocument {
  id: string
  title: string
  section: LibrarySection
  /** Sent back with the next save. */
  revision: string
  editable: boolean
  updatedAt: string
  /** None made a live page, which is built from records. */
  editedBy: 'agent' | 'founder' | null
  /** "company_profile" and "company_design" are the company's own. */
  type: string
}

export interface LibraryDocumentWithContent extends LibraryDocument {
  content: string
}

export interface StudioCompanyContext {
  design: { workspaceSlug: string; documentId: string; revision: string; markdown: string } | null
  context: { workspaceSlug: string; markdown: string } | null
}
