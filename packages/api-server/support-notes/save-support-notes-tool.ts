import { agentTool } from '../host-tools/agent-tool.ts'
import { requireKnown } from '../host-tools/known-version.ts'
import { Refusal } from '../refusal.ts'
import { notesInput, notesOf, saveNotes } from './support-notes.ts'
import { isSupportRun } from './support-run.ts'

export const saveSupportNotes = agentTool({
  name: 'save_support_notes',
  description:
    'For the support agent: write the whole text of the support notes anew when a case taught something that the next one needs, or the founder told you what holds for every case. Name the revision that you were given.',
  input: notesInput,
  run({ services: { store }, touch, conversation }, input) {
    if (!isSupportRun(store, conversation))
      throw new Refusal('FORBIDDEN', 'Only the support agent keeps the support notes.')
    const now = notesOf(store, conversation.workspace_id)
    requireKnown(
      store,
      conversation,
      { id: now.id, versionId: now.revision },
      input.expectedRevision,
      () =>
        `The notes were changed meanwhile. Bring what you learnt into their text as it is now, and save that with the revision "${now.revision}":\n${now.content}`,
    )
    const { id, revision } = saveNotes(store, touch, conversation.workspace_id, input, 'agent')
    return { artifactId: id, revision }
  },
})
