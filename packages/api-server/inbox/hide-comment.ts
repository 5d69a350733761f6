import { z } from 'zod'
import { hideComment } from '../integrations/zernio/answers.ts'
import type { NetworkComment } from '../integrations/zernio/inbox.ts'
import { Refusal } from '../refusal.ts'
import { requirePublishing } from '../social/publishing.ts'
import { idOf, madeId } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { LATE_MS } from './answers.ts'
import { everyComment, findThread, wordsOf, writeWords } from './thread.ts'
import { feedCase } from './thread-case.ts'

/** Nothing is undone by hiding twice, so a lost answer is simply asked for again. */
export const hideInboxComment = inWorkspace
  .input(z.object({ input: z.object({ threadId: idOf('inbox_threads'), commentId: madeId }) }))
  .mutation(async ({ ctx, input: { input } }): Promise<void> => {
    const { store, workspace } = ctx
    const row = findThread(store, workspace.id, input.threadId)
    const { access } = requirePublishing(ctx, workspace.id)
    const place = { postId: row.external_id, commentId: input.commentId, accountId: row.account_id }
    const sent = await hideComment(access, place)
    if (sent.state !== 'done')
      throw new Refusal(
        'BAD_REQUEST',
        sent.state === 'refused' ? sent.reason : 'The network did not confirm it. Try again.',
      )
    const hidden = new Map([[input.commentId, store.now().toISOString()]])
    store.write(touch => {
      const words = wordsOf(findThread(store, workspace.id, row.id))
      if (words.kind === 'comments')
        writeWords(store, row.id, { ...words, comments: words.comments.map(hideIn(hidden)) })
      feedCase(store, touch, findThread(store, workspace.id, row.id))
      touch({ workspaceId: workspace.id, entity: 'inbox', id: row.id })
    })
  })

/** Comments are told as they were for a while; what was hidden here stays hidden meanwhile. */
export function stillHidden(
  read: readonly NetworkComment[],
  known: readonly NetworkComment[],
  now: Date,
): NetworkComment[] {
  const hidden = everyComment(known).flatMap(({ id, hiddenAt }) =>
    hiddenAt && now.getTime() - Date.parse(hiddenAt) < LATE_MS ? [[id, hiddenAt] as const] : [],
  )
  return read.map(hideIn(new Map(hidden)))
}

/** By their ids, with the time at which each was hidden. */
const hideIn =
  (hidden: ReadonlyMap<string, string>) =>
  (one: NetworkComment): NetworkComment => ({
    ...one,
    ...(hidden.has(one.id) && { hidden: true, hiddenAt: hidden.get(one.id) }),
    replies: one.replies.map(hideIn(hidden)),
  })
