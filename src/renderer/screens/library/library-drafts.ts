import type { LibraryDocumentWithContent } from '@quorvane/api-server'
import { unsavedTexts } from '../../lib/unsaved.ts'

export interface LibraryDraft {
  title: string
  content: string
  section: LibraryDocumentWithContent['section']
  /** The revision that the text starts from; absent for a document that was never saved. */
  expectedRevision?: string
  /** Open in the editor, but as it was stored: a newer version simply takes its place. */
  isUntouched?: true
}

export const libraryDrafts = unsavedTexts<LibraryDraft>('library')

/** Which document each new one became. Its first address leads there from then on. */
export const savedAs = new Map<string, string>()

export const isNew = (id: string) => id.startsWith('new:')
export const newDocumentId = () => `new:${crypto.randomUUID()}`

export const draftFrom = ({
  title,
  content,
  section,
  revision,
}: LibraryDocumentWithContent): LibraryDraft => ({
  title,
  content,
  section,
  expectedRevision: revision,
  isUntouched: true,
})
