import { ownDrafts, useOwnDraft } from '../../data/drafts/own-drafts.ts'
import { useLibraryEditor } from '../library/embed.ts'
import { type CompanyWords, profileOf } from './company-words.ts'

const answers = ownDrafts<CompanyWords>('qv:setup-by-hand')

/** What the founder says of the company themselves. */
export const useOwnWords = () => useOwnDraft(answers, 'words')

/** What agents know of the company; the founder's own words go into it, where an agent wrote it meanwhile. */
export function useCorrection(documentId: string) {
  const editor = useLibraryEditor(documentId)
  const own = useOwnWords()
  return {
    ...editor,
    /** False when it was refused, and then `error` says why. */
    async saveAll(): Promise<boolean> {
      const words = editor.record && profileOf(own.value ?? {})
      if (words) editor.change({ content: `${editor.document.content.trimEnd()}\n\n${words}` })
      if (editor.record) own.clear()
      return !(words || editor.isDirty) || (await editor.save()) !== null
    },
  }
}
