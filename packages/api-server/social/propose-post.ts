import { randomUUID } from 'node:crypto'
import {
  effectiveCaption,
  isPublishable,
  type PostIntent,
  type PostSettings,
  type PostTime,
  postIssues,
  postSettingsSchema,
  postTimeSchema,
  privacyIssue,
  publishPostAction,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import { timezone } from '../account/account-settings.ts'
import type { Services } from '../context.ts'
import { findConversationIn } from '../conversations/conversation.ts'
import { propose, replace } from '../decisions/propose.ts'
import { proposeOnce } from '../decisions/propose-once.ts'
import { happened } from '../happenings/happening.ts'
import { checkPost } from '../integrations/zernio/posts.ts'
import { notFound, Refusal } from '../refusal.ts'
import { idOf, madeId } from '../store/record-id.ts'
import type { Store, Touch } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { actionOfPost, type Delivery, findPost, postRecord } from './post.ts'
import { orderOf } from './post-publisher.ts'
import { requirePublishing } from './publishing.ts'
import type { PostIssue, ProposePostResult } from './records.ts'
import { accountsState } from './social-accounts.ts'
import { withdrawScheduled } from './withdraw-post.ts'

export const timeInput = postTimeSchema.refine(
  time => time.kind === 'on_approval' || timezone.safeParse(time.timezone).success,
  'Choose a time zone from the list.',
)

const draftInput = z.object({
  connectionId: idOf('connections'),
  missionId: idOf('conversations').nullable(),
  text: z.string().max(20_000),
  media: z.array(z.object({ mediaId: idOf('media') })).max(100),
  destinations: z
    .array(
      z.object({
        // The publishing service's own.
        accountId: madeId,
        caption: z.string().max(20_000).nullable(),
        settings: postSettingsSchema,
      }),
    )
    .max(100),
  time: timeInput,
})

export const proposeSocialPost = inWorkspace
  .input(z.object({ draft: draftInput, requestKey: madeId, insteadOf: idOf('social_posts').optional() }))
  .mutation(async ({ ctx, input: { draft, requestKey, insteadOf } }): Promise<ProposePostResult> => {
    const { store, workspace } = ctx
    const { missionId } = draft
    if (missionId) findConversationIn(store, workspace, missionId)
    try {
      await checkWithNetworks(ctx, workspace.id, draft)
      // Nobody may ever see both.
      const earlier = insteadOf && postRecord(store, findPost(store, workspace.id, insteadOf))
      if (earlier && !earlier.action && earlier.status !== 'cancelled')
        await withdrawScheduled(
          ctx,
          workspace.id,
          earlier.id,
          'Taken back to be changed: another takes its place.',
        )
      return store.write(touch =>
        proposeOnce(
          store,
          touch,
          { workspaceId: workspace.id, procedure: 'proposeSocialPost', requestKey, draft },
          replacesOwn => {
            if (insteadOf && !replacesOwn) requireUnreplaced(store, workspace.id, insteadOf)
            const postId = proposePost(ctx, touch, { workspaceId: workspace.id, missionId }, draft)
            // First: else a program takes its post back, and proposes anew what the founder left out or cancels.
            if (insteadOf) takePlaceOf(store, touch, workspace.id, insteadOf)
            happened(store, touch, 'post', 'wanted', { id: postId, workspace_id: workspace.id })
            const { action_id: actionId } = findPost(store, workspace.id, postId)
            return { actionId, answer: { status: 'proposed' as const, postId } }
          },
        ),
      )
    } catch (cause) {
      // Nothing was kept, so the same request may come again with a better draft.
      if (cause instanceof UnfitPost) return { status: 'refused', issues: cause.issues }
      throw cause
    }
  })

/** Another window may have corrected it too: approved, both would go out. */
function requireUnreplaced(store: Store, workspaceId: string, postId: string) {
  const { status, result_summary: why } = actionOfPost(store, findPost(store, workspaceId, postId))
  if (status === 'Superseded') throw new Refusal('CONFLICT', why || 'Another post already took its place.')
}

function takePlaceOf(store: Store, touch: Touch, workspaceId: string, postId: string) {
  const row = findPost(store, workspaceId, postId)
  const { action, reason } = postRecord(store, row)
  replace(store, touch, workspaceId, [actionOfPost(store, row)])
  touch({ workspaceId, entity: 'social', id: postId })
  if (action && reason === null)
    happened(store, touch, 'post', 'rejected', { id: postId, workspace_id: workspaceId })
}

/** It can't be proposed as it is. */
export class UnfitPost extends Error {
  constructor(readonly issues: PostIssue[]) {
    super(issues.map(({ message }) => message).join(' '))
  }
}

export interface PostDraft {
  connectionId: string
  text: string
  media: { mediaId: string }[]
  destinations: { accountId: string; caption: string | null; settings: PostSettings }[]
  time: PostTime
  reason?: string
}

type Place = { workspaceId: string; missionId: string | null }

/** Whoever writes a post hears of what its networks would refuse, not the founder after approving it. */
export async function checkWithNetworks(services: Services, workspaceId: string, draft: PostDraft) {
  const { access } = requirePublishing(services, workspaceId, draft.connectionId)
  const intent = intentOf(services.store, workspaceId, draft)
  const objections = await checkPost(access, orderOf({ intent }))
  const issues = objections.flatMap(({ platform, message }): PostIssue[] => {
    const there = intent.destinations.filter(one => one.platform === platform)
    return there.length
      ? there.map(({ accountId }) => ({ message, accountId }))
      : [{ message, accountId: null }]
  })
  if (issues.length) throw new UnfitPost(issues)
}

/** Puts a post before the founder, exactly as each account would publish it. */
export function proposePost(services: Services, touch: Touch, place: Place, draft: PostDraft): string {
  const { connectionId, reason = null } = draft
  requirePublishing(services, place.workspaceId, connectionId)
  const intent = intentOf(services.store, place.workspaceId, draft)
  const { accounts } = accountsState(services.store, place.workspaceId)
  const labels = accounts
    .filter(({ id }) => intent.destinations.some(({ accountId }) => accountId === id))
    .map(({ id, label }) => [id, label])
  return keepPost(services, touch, place, {
    connectionId,
    reason,
    labels: Object.fromEntries(labels),
    intent,
  })
}

/** Refuses what can't be published as it is. */
function intentOf(store: Store, workspaceId: string, { text, time, ...draft }: PostDraft): PostIntent {
  const media = draft.media.map(({ mediaId }) => mediaIn(store, workspaceId, mediaId))
  const { accounts, selectedIds } = accountsState(store, workspaceId)
  const issues: PostIssue[] = []
  const destinations = draft.destinations.flatMap(destination => {
    const { accountId } = destination
    const account = selectedIds.includes(accountId) && accounts.find(({ id }) => id === accountId)
    if (!account || !isPublishable(account)) {
      issues.push({ message: 'This account can’t publish now.', accountId })
      return []
    }
    const message = privacyIssue(account, destination.settings)
    if (message) issues.push({ message, accountId })
    return [{ ...destination, platform: account.platform }]
  })
  if (!issues.length)
    issues.push(...postIssues({ text, media, destinations }).map(message => ({ message, accountId: null })))
  if (new Set(destinations.map(({ accountId }) => accountId)).size < destinations.length)
    issues.push({ message: 'Name each account once.', accountId: null })
  if (time.kind === 'at' && Date.parse(time.at) <= store.now().getTime())
    issues.push({ message: 'Choose a time that is still ahead.', accountId: null })
  if (issues.length) throw new UnfitPost(issues)
  return {
    text,
    media,
    destinations: destinations.map(({ accountId, platform, caption, settings }) => ({
      accountId,
      platform,
      caption: effectiveCaption(text, caption),
      settings,
    })),
    time,
  }
}

export function keepPost(
  services: Services,
  touch: Touch,
  place: Place,
  payload: Omit<z.input<typeof publishPostAction.payload>, 'postId'>,
): string {
  const { store } = services
  const postId = randomUUID()
  const action = propose(services, touch, place, publishPostAction, { postId, ...payload })
  const deliveries = payload.intent.destinations.map(
    ({ accountId }): Delivery => ({
      id: randomUUID(),
      accountId,
      status: 'pending',
      publishedAt: null,
      postUrl: null,
      error: null,
    }),
  )
  store.insert('social_posts', {
    id: postId,
    workspace_id: place.workspaceId,
    action_id: action.id,
    revision: 1,
    deliveries: JSON.stringify(deliveries),
    created_at: store.now().toISOString(),
  })
  touch({ workspaceId: place.workspaceId, entity: 'social', id: postId })
  return postId
}

/** Any other fails only at its time, long after the founder's approval, and the window can't show it to them. */
const NETWORK_PICTURE = /^image\/(jpe?g|png|webp|gif)$/

function mediaIn(store: Store, workspaceId: string, mediaId: string) {
  const file = store.get<{ title: string; mime_type: string }>(
    'SELECT title, mime_type FROM media WHERE id = ? AND workspace_id = ?',
    mediaId,
    workspaceId,
  )
  if (!file) throw notFound('file')
  const [kind] = file.mime_type.split('/')
  if (kind !== 'image' && kind !== 'video')
    throw new UnfitPost([{ message: 'Attach images or videos only.', accountId: null }])
  if (kind === 'image' && !NETWORK_PICTURE.test(file.mime_type)) {
    const message = `Networks don’t take “${file.title}”. It has to be saved as JPEG and added again; photos from an iPhone are often HEIC.`
    throw new UnfitPost([{ message, accountId: null }])
  }
  return { mediaId, kind } as const
}
