// A discussion hands an idea over as a brief, from which an initiative starts.
import { z } from 'zod'
import { artifactIn } from '../artifacts/artifact-in.ts'
import { IS_DISCUSSION } from '../discussions/discussion.ts'
import { notFound } from '../refusal.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'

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
