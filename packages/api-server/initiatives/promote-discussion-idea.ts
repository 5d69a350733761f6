import { randomUUID } from 'node:crypto'
import { WORK_CAPABILITIES } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { createArtifact } from '../artifacts/save-artifact.ts'
import { findConversationIn, isClosed, nameOf } from '../conversations/conversation.ts'
import { addLink } from '../conversations/links.ts'
import { roomOf } from '../conversations/room.ts'
import { isDiscussion } from '../discussions/discussion.ts'
import { notFound, Refusal } from '../refusal.ts'
import { once } from '../store/once.ts'
import { idOf, madeId } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { saveWork } from '../work/save-work.ts'
import { HANDOFF } from './discussion-handoff.ts'

const filled = (longest: number) => z.string().trim().min(1).max(longest)

interface Promoted {
  destination: 'opportunity' | 'initiative_brief'
  /** Where the application shows it. */
  href: string
}

/** Takes an idea out of a discussion: onto the product board, or as the brief of a new initiative. */
export const promoteDiscussionIdea = inWorkspace
  .input(
    z.object({
      discussionId: idOf('conversations'),
      sourceMessageIds: z.array(idOf('messages')).length(1),
      title: filled(160),
      description: filled(20_000),
      capability: z.enum(WORK_CAPABILITIES),
      destination: z.enum(['opportunity', 'initiative_brief']),
      requestId: madeId,
    }),
  )
  .mutation(
    ({ ctx: { store, workspace }, input }): Promoted =>
      store.write(touch =>
        once(store, workspace.id, 'promoteDiscussionIdea', input, () => {
          const { title, description, capability, destination } = input
          const discussion = findConversationIn(store, workspace, input.discussionId)
          if (!isDiscussion(discussion)) throw notFound('discussion')
          if (isClosed(discussion)) throw new Refusal('CONFLICT', 'This discussion is archived.')
          const source = store.get(
            'SELECT 1 FROM messages WHERE id = ? AND conversation_id = ?',
            input.sourceMessageIds[0]!,
            discussion.id,
          )
          if (!source) throw notFound('message')
          if (destination === 'opportunity') {
            const id = randomUUID()
            const from = { kind: 'session' as const, label: nameOf(discussion), ref: discussion.id }
            saveWork(store, touch, {
              workspaceId: workspace.id,
              id,
              fields: { kind: 'opportunity', title, description, capability, evidence: [from] },
            })
            return { destination, href: `/product/${id}` }
          }
          const { artifactId } = createArtifact(store, touch, workspace.id, {
            title,
            type: 'document',
            content: `# ${title}\n\n${description}`,
            source: 'founder',
          })
          addLink(store, discussion, {
            kind: HANDOFF,
            ref: artifactId,
            title,
            metadata: { sourceMessageIds: input.sourceMessageIds, capability },
          })
          touch({
            workspaceId: workspace.id,
            entity: roomOf(discussion.kind).entity,
            id: discussion.id,
          })
          return { destination, href: `/initiatives/new?discussionHandoffId=${artifactId}` }
        }),
      ),
  )
