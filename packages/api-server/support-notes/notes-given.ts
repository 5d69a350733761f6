import type { GivenSource } from '../turns/given/given-source.ts'
import { notesOf } from './support-notes.ts'
import { isSupportRun } from './support-run.ts'

export const supportNotes: GivenSource = (store, conversation) => {
  if (!isSupportRun(store, conversation)) return null
  const { id, content, revision } = notesOf(store, conversation.workspace_id)
  return {
    text: `# Support notes (revision "${revision}")\n${content.trim() || 'Nothing is written yet.'}`,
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
