import { z } from 'zod'
import { decide } from '../decisions/decide-action.ts'
import { dispatchSoon, queueExecution, settle, withdraw } from '../decisions/execution.ts'
import { Refusal } from '../refusal.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import { idOf, madeId } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import {
  actionOfPost,
  changeDeliveries,
  deliveriesOf,
  executionOfPost,
  findPost,
  isMissing,
  type PostPayload,
  postRecord,
} from './post.ts'
import { foundOut, settlementOf } from './post-publisher.ts'
import { requirePublishing } from './social-accounts.ts'

const ofPost = inWorkspace.input(z.object({ postId: idOf('social_posts'), expectedRevision: seenRevision }))

/** Takes back a post that nobody has seen yet. */
export const cancelSocialPost = ofPost.mutation(({ ctx, input }): void =>
  ctx.store.write(touch => {
    const { store, workspace, account } = ctx
    const row = findPost(store, workspace.id, input.postId)
    const post = postRecord(store, row)
    requireCurrent(post.revision, input.expectedRevision)
    touch({ workspaceId: workspace.id, entity: 'social', id: row.id })
    if (post.action) {
      decide(ctx, account.id, { actionId: post.action.id, decision: 'reject', reason: 'Cancelled.' })
      return
    }
    if (post.status !== 'scheduled' || !withdraw(ctx, touch, executionOfPost(store, row)!.id))
      throw new Refusal('CONFLICT', 'This post can’t be cancelled any more.')
  }),
)

/** The founder looked at one network and says whether the post stands there. */
export const settleSocialPost = inWorkspace
  .input(
    z.object({
      postId: idOf('social_posts'),
      expectedRevision: seenRevision,
      accountId: madeId,
      published: z.boolean(),
    }),
  )
  .mutation(({ ctx, input: { postId, expectedRevision, accountId, published } }): void =>
    ctx.store.write(touch => {
      const { store, workspace } = ctx
      const row = findPost(store, workspace.id, postId)
      const post = postRecord(store, row)
      requireCurrent(post.revision, expectedRevision)
      const isOpen = (one: { status: string }) => one.status === 'uncertain'
      if (
        !post.unconfirmedExecutionId ||
        !post.destinations.some(one => one.accountId === accountId && isOpen(one))
      )
        throw new Refusal('CONFLICT', 'This no longer waits for your word.')
      changeDeliveries(store, touch, postId, one =>
        one.accountId === accountId && isOpen(one) ? foundOut(published) : undefined,
      )
      const deliveries = deliveriesOf(findPost(store, workspace.id, postId))
      if (!deliveries.some(isOpen))
        settle(ctx, touch, post.unconfirmedExecutionId, settlementOf(post, deliveries), 'founder')
    }),
  )

/** Publishes, exactly as approved, to the accounts that certainly don’t have it. */
export const retrySocialPost = ofPost.mutation(async ({ ctx, input }): Promise<void> => {
  const executionId = ctx.store.write(touch => {
    const { store, workspace } = ctx
    const row = findPost(store, workspace.id, input.postId)
    const { revision, retryableUntil } = postRecord(store, row)
    requireCurrent(revision, input.expectedRevision)
    if (!retryableUntil || retryableUntil <= store.now().toISOString())
      throw new Refusal('CONFLICT', 'This post can’t be published again. Propose it anew.')
    const action = actionOfPost(store, row)
    const { connectionId } = JSON.parse(action.payload) as PostPayload
    requirePublishing(store, workspace.id, connectionId)
    changeDeliveries(store, touch, row.id, delivery =>
      isMissing(delivery) ? { status: 'pending', error: null } : undefined,
    )
    store.run(`UPDATE actions SET status = 'Approved', result_summary = NULL WHERE id = ?`, action.id)
    return queueExecution(store, action)
  })
  await dispatchSoon(ctx, executionId)
})
