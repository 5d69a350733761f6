import { z } from 'zod'
import { decide } from '../decisions/decide-action.ts'
import { dispatchSoon, queueExecution, settle } from '../decisions/execution.ts'
import { Refusal } from '../refusal.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import { idOf, madeId } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { filmSince, isPostedSince } from './film-posts.ts'
import { summaryOf } from './network-post.ts'
import {
  actionOfPost,
  changeDeliveries,
  deliveriesOf,
  executionOfPost,
  findPost,
  isMissing,
  postRecord,
} from './post.ts'
import { foundOut } from './post-publisher.ts'
import { requirePublishing, requireSwitchedOn } from './publishing.ts'
import { withdrawScheduled } from './withdraw-post.ts'

const ofPost = inWorkspace.input(z.object({ postId: idOf('social_posts'), expectedRevision: seenRevision }))

/** Takes back a post that nobody has seen yet. */
export const cancelSocialPost = ofPost.mutation(async ({ ctx, input }): Promise<void> => {
  const { store, workspace, account } = ctx
  const seen = findPost(store, workspace.id, input.postId)
  const post = postRecord(store, seen)
  requireCurrent(post.revision, input.expectedRevision)
  if (post.action) {
    const isLate = post.scheduledAt !== null && post.scheduledAt <= store.now().toISOString()
    const reason = isLate ? 'Cancelled, since its time had passed.' : 'Cancelled.'
    const { id: actionId } = post.action
    decide(ctx, account.id, { actionId, decision: 'reject', ending: 'taken back', reason })
    store.write(touch => touch({ workspaceId: workspace.id, entity: 'social', id: seen.id }))
    return
  }
  await withdrawScheduled(ctx, workspace.id, seen.id)
})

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
      const isUncertain = (one: { status: string }) => one.status === 'uncertain'
      if (
        !post.unconfirmedExecutionId ||
        !post.destinations.some(one => one.accountId === accountId && isUncertain(one))
      )
        throw new Refusal('CONFLICT', 'This no longer waits for your word.')
      changeDeliveries(store, touch, postId, one =>
        one.accountId === accountId && isUncertain(one) ? foundOut(published) : undefined,
      )
      const deliveries = deliveriesOf(findPost(store, workspace.id, postId))
      if (!deliveries.some(isUncertain)) {
        const { hasFailed, summary } = summaryOf(post, deliveries)
        const state = hasFailed ? 'failed' : 'succeeded'
        settle(ctx, touch, post.unconfirmedExecutionId, { state, summary }, 'founder')
      }
    }),
  )

/** Publishes, exactly as approved, to the accounts that certainly don’t have it. */
export const retrySocialPost = ofPost.mutation(async ({ ctx, input }): Promise<void> => {
  const executionId = ctx.store.write(touch => {
    const { store, workspace } = ctx
    const row = findPost(store, workspace.id, input.postId)
    const { revision, retryableUntil, intent } = postRecord(store, row)
    requireCurrent(revision, input.expectedRevision)
    if (!retryableUntil || retryableUntil <= store.now().toISOString())
      throw new Refusal('CONFLICT', 'This post can’t be published again. Propose it anew.')
    const action = actionOfPost(store, row)
    const missing = deliveriesOf(row).filter(isMissing)
    if (isPostedSince(store, row, intent))
      throw new Refusal(
        'CONFLICT',
        'A later post already brings this film there. Write a new one for where it is still missing.',
      )
    if (filmSince(store, row, intent))
      throw new Refusal(
        'CONFLICT',
        'The film was changed since, and this would publish the earlier one. Post the new film instead.',
      )
    requireSwitchedOn(requirePublishing(ctx, workspace.id), missing)
    // No account is in doubt, so the last try leaves no question behind.
    settle(
      ctx,
      touch,
      executionOfPost(store, row)!.id,
      { state: 'failed', summary: 'Tried again.' },
      'founder',
    )
    changeDeliveries(store, touch, row.id, delivery =>
      isMissing(delivery) ? { status: 'pending', error: null } : undefined,
    )
    store.run(`UPDATE actions SET status = 'Approved', result_summary = NULL WHERE id = ?`, action.id)
    return queueExecution(store, action)
  })
  await dispatchSoon(ctx, executionId)
})
