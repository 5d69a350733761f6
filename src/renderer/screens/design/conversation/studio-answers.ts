import type { StudioAttachment } from '@shared/studio/generation.ts'
import { useComposerDraft } from '../../../conversation/drafts/composer-draft.ts'
import { useHeldFiles } from './held-files.ts'
import { readSelections, type StudioAnswers } from './question-answers.ts'

interface AnswerFile {
  questionId: string
  file: StudioAttachment
}

/** What the founder has chosen, typed and attached in the author's form, and not sent yet. */
export function useStudioAnswers(draftId: string | undefined) {
  const draft = useComposerDraft('design-questions', draftId)
  const [files, setFiles] = useHeldFiles<AnswerFile>(draftId ?? '')
  const selections = readSelections(draft.value)
  const names: StudioAnswers['files'] = {}
  for (const { questionId, file } of files) names[questionId] = [...(names[questionId] ?? []), file.name]
  return {
    selections,
    save: (next: typeof selections) => draft.setValue(JSON.stringify(next)),
    files,
    setFiles,
    /** As they are now, with what clears them once they are taken. */
    capture() {
      const sent = draft.capture()
      return {
        answers: { ...selections, files: names },
        attachments: files.map(({ file }) => file),
        clear() {
          sent.clearIfUnchanged()
          setFiles(() => [])
        },
      }
    },
  }
}
export type StudioAnswersDraft = ReturnType<typeof useStudioAnswers>
