import type { LibraryDocumentWithContent } from '@quorvane/api-server'
import { openDraft } from '../../data/drafts/draft.ts'
import { useOwnKey } from '../../data/drafts/own-drafts.ts'
import { recordDrafts } from '../../data/drafts/record-editor.ts'

export type LibraryText = Pick<LibraryDocumentWithContent, 'title' | 'content' | 'revision'> & {
  /** Null until a new document has one. */
  section: LibraryDocumentWithContent['section'] | null
}

export const libraryDrafts = recordDrafts<LibraryText>('qv:library')
export const EMPTY: LibraryText = { title: '', content: '', section: null, revision: '' }

/** Which document each new one became. Its first address leads there from then on. */
export const savedAs = new Map<string, string>()

export const isNew = (id: string) => id.startsWith('new:')

/** Puts an empty document among the drafts, and answers its id. */
export function useNewDocument() {
  const keyOf = useOwnKey(libraryDrafts.name)
  return (section: LibraryText['section']) => {
    const id = `new:${crypto.randomUUID()}`
    openDraft(libraryDrafts, keyOf(id)).write({
      from: EMPTY,
      edits: { section },
      requestId: crypto.randomUUID(),
    })
    return id
  }
}
