import type { LibraryDocumentWithContent, LibrarySection } from '@quorvane/api-server'
import { type Draft, openDraft } from '../../data/drafts/draft.ts'
import { useOwnKey } from '../../data/drafts/own-drafts.ts'
import { type Edits, recordDrafts } from '../../data/drafts/record-editor.ts'

export type LibraryText = Pick<LibraryDocumentWithContent, 'title' | 'content' | 'revision'> & {
  /** Null until a new document has one. */
  section: LibraryDocumentWithContent['section'] | null
}

export const libraryDrafts = recordDrafts<LibraryText>('qv:library')
export const EMPTY: LibraryText = { title: '', content: '', section: null, revision: '' }

/** Which document each new one became. Its first address leads there from then on. */
export const savedAs = new Map<string, string>()

export const isNew = (id: string) => id.startsWith('new:')

/** A new document in which nothing was typed yet: who asks for one again gets this. */
export const emptyDraft = (drafts: ReadonlyMap<string, Draft<Edits<LibraryText>>>, section: LibrarySection) =>
  [...drafts].find(([id, { value }]) => {
    const { title, content, section: own } = value?.edits ?? {}
    return isNew(id) && own === section && !title && !content
  })?.[0]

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
