// A discussion hands an idea over as a brief, from which an initiative starts.
import { z } from 'zod'
import { artifactIn } from '../artifacts/artifact-in.ts'
import { type ConversationRow, nameOf } from '../conversations/conversation.ts'
import { IS_DISCUSSION } from '../discussions/discussion.ts'
import { toldVerdict } from '../outcomes/outcomes.ts'
import { notFound } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import type { GivenSource } from '../turns/given/given-source.ts'

/** Links the brief to the discussion that it came from, and to the initiative that it started. */
export const HANDOFF = 'discussion_handoff'

interface DiscussionHandoff {
  content: string
  sourceDiscussionId: string
  sourceVersionId: string
}

export const getDiscussionHandoff = inWorkspace
  .input(z.object({ handoffArtifactId: idOf('artifacts') }))
  .query(({ ctx: { store, workspace }, input }): DiscussionHandoff => {
    const brief = artifactIn(store, workspace.id, input.handoffArtifactId)
    const source = brief && sourceOf(store, brief.id)
    if (!brief || !source) throw notFound('brief')
    return { content: brief.content, sourceVersionId: brief.version_id, sourceDiscussionId: source.id }
  })

const sourceOf = (store: Store, artifactId: string) =>
  store.get<{ id: string }>(
    `SELECT c.id FROM links l JOIN conversations c ON c.id = l.conversation_id
     WHERE l.ref = ? AND l.kind = ? AND ${IS_DISCUSSION}`,
    artifactId,
    HANDOFF,
  )

/** What became of the ideas that the founder took out of this discussion: its agent sees no other conversation. */
export const begunInitiatives: GivenSource = (store, { id }) => {
  const begun = store.all<ConversationRow>(
    `SELECT c.* FROM links brief JOIN links l ON l.ref = brief.ref AND l.kind = brief.kind
       JOIN conversations c ON c.id = l.conversation_id
     WHERE brief.conversation_id = ? AND brief.kind = ? AND c.id != brief.conversation_id ORDER BY c.rowid`,
    id,
    HANDOFF,
  )
  if (begun.length === 0) return null
  const lines = begun.map(initiative => {
    const verdict = initiative.stage === 'Resolved' && toldVerdict(store, initiative.id)
    return `- ${nameOf(initiative)}: ${initiative.stage}${verdict ? `; ${verdict}` : ''}`
  })
  return {
    text: `# Initiatives that the founder began from this discussion\n${lines.join('\n')}`,
    sources: [],
  }
}
