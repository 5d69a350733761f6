import { useRecordEditor } from '../../data/drafts/record-editor.ts'
import { useCompanyLibraryDocument, useSaveCompanyLibraryDocument } from './library.data.ts'
import { EMPTY, isNew, libraryDrafts, savedAs } from './library-drafts.ts'

/** One document and what is written on it, also for whoever needs that saved and doesn't show it. */
export function useLibraryEditor(id: string) {
  const { document: stored, ...read } = useCompanyLibraryDocument(isNew(id) ? null : id)
  const { save } = useSaveCompanyLibraryDocument()
  const editor = useRecordEditor({
    drafts: libraryDrafts,
    draftId: id,
    record: stored && { id, document: stored },
    start: EMPTY,
    fallback: 'The document could not be saved.',
    async save({ title, content, section, revision }, requestId) {
      const saved = await save({
        ...(isNew(id) ? { requestId } : { id, expectedRevision: revision }),
        title: title.trim(),
        content,
        section: section!,
      })
      if (isNew(id)) savedAs.set(id, saved.id)
      return { id: saved.id, document: saved }
    },
  })
  return {
    ...editor,
    stored,
    read,
    /** Null when it was refused; the reason stands in `error`. */
    async save() {
      if (editor.document.title.trim()) return editor.save()
      editor.setError('Add a title before saving.')
      return null
    },
  }
}
