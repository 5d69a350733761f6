import type { GivenSource } from '../turns/given/given-source.ts'
import { changedAnswers } from './changed-answers.ts'
import { notesOf } from './support-notes.ts'
import { isSupportRun } from './support-run.ts'

const CHANGED = `# What the founder sent instead of your latest answers
What holds for other customers too belongs into the support notes, unless it stands there; the rest was for that customer alone.`

export const supportNotes: GivenSource = (store, conversation) => {
  if (!isSupportRun(store, conversation)) return null
  const { id, content, revision } = notesOf(store, conversation.workspace_id)
  const notes = `# Support notes (revision "${revision}")\n${content.trim() || 'Nothing is written yet.'}`
  const changed = changedAnswers(store, conversation.workspace_id)
  return {
    text: changed.length ? `${notes}\n\n${CHANGED}\n${JSON.stringify(changed)}` : notes,
    sources: id
      ? [
          {
            kind: 'company_document',
            ref: `artifact:${id}`,
            includedWhy: 'What support knows by heart',
            state: 'current',
          },
        ]
      : [],
  }
}
