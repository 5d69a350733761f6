import { z } from 'zod'
import { findConversationIn, isClosed } from '../conversations/conversation.ts'
import { happened } from '../happenings/happening.ts'
import { notFound, Refusal } from '../refusal.ts'
import { requireCurrent } from '../store/current.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import { isDiscussion } from './discussion.ts'
import { discussionTitle } from './start-discussion.ts'

/** Renames a discussion, or closes or reopens it. */
export const updateWorkspaceDiscussion = inWorkspace
  .input(
    z.object({
      sessionId: idOf('conversations'),
      expectedUpdatedAt: z.string().max(40),
      title: discussionTitle.optional(),
      archived: z.boolean().optional(),
    }),
  )
  .mutation(({ ctx: { store, workspace }, input }): void => {
    const { sessionId, expectedUpdatedAt, title, archived } = input
    if ((title === undefined) === (archived === undefined))
      throw new Refusal('BAD_REQUEST', 'Change either the name or whether it is closed.')
    store.write(touch => {
      const discussion = findConversationIn(store, workspace, sessionId)
      if (!isDiscussion(discussion)) throw notFound('discussion')
      requireCurrent(discussion.updated_at, expectedUpdatedAt)
      if (title !== undefined) store.run('UPDATE conversations SET title = ? WHERE id = ?', title, sessionId)
      else if (archived !== isClosed(discussion)) {
        // Not "Abandoned": that is a setup conversation which a newer one replaced.
        const stage = archived ? 'Resolved' : 'Reopened'
        store.run('UPDATE conversations SET stage = ? WHERE id = ?', stage, sessionId)
        if (archived) happened(store, touch, 'discussion', 'closed', discussion)
      }
      touchConversation(store, touch, discussion)
    })
  })
