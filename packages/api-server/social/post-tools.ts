import { isPublishable } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { agentTool } from '../host-tools/agent-tool.ts'
import { GO_ON, partOf } from '../host-tools/list-parts.ts'
import { Refusal } from '../refusal.ts'
import { idOf, madeId } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { postRecord, postsOf } from './post.ts'
import { checkWithNetworks, type PostDraft, proposePost, timeInput, UnfitPost } from './propose-post.ts'
import { accountsState } from './social-accounts.ts'
import { usualSettings } from './usual-settings.ts'

const NEWEST = 50

export const readPostsTool = agentTool({
  name: 'read_social_posts',
  description:
    'The social accounts to which the company publishes, and its posts with where they stand, the newest first. Read it before you propose a post, so that nothing is said twice.',
  readOnly: true,
  input: z.object({ after: idOf('social_posts').optional().describe(GO_ON) }),
  run({ services: { store }, conversation: { workspace_id: workspaceId } }, { after }) {
    const { connected, accounts, selectedIds } = accountsState(store, workspaceId)
    const { part, ...posts } = partOf(postsOf(store, workspaceId).toReversed(), {
      idOf: row => row.id,
      after,
      most: NEWEST,
    })
    return {
      connected,
      accounts: accounts
        .filter(account => isPublishable(account) && selectedIds.includes(account.id))
        .map(({ id, label, platform }) => ({ accountId: id, label, platform })),
      ...posts,
      posts: part.map(row => {
        const { status, intent, scheduledAt, approvedAt, destinations } = postRecord(store, row)
        const accounts = destinations.map(({ label, postUrl, error }) => ({ label, postUrl, error }))
        return { postId: row.id, status, text: intent.text, scheduledAt, approvedAt, accounts }
      }),
    }
  },
})

const proposal = z.object({
  text: z.string().max(20_000).describe('What every account posts that has no caption of its own.'),
  accounts: z
    .array(z.object({ accountId: madeId, caption: z.string().max(20_000).optional() }))
    .min(1)
    .max(100),
  mediaIds: z
    .array(idOf('media'))
    .max(10)
    .optional()
    .describe('Pictures or films of the library, which read_assets lists.'),
  time: timeInput.optional().describe('Left out: as soon as it is approved.'),
  reason: z.string().trim().min(1).max(2000).describe('For the founder: why this post, and why now.'),
})
export const proposePostTool = agentTool({
  name: 'propose_social_post',
  description:
    'Propose a post to one or more social accounts. The founder sees exactly these words and approves or rejects them; nothing is published before. Instagram needs an image or a video. TikTok posts can only be proposed by the founder.',
  input: proposal,
  async check({ services, conversation }, input) {
    const draft = draftOf(services.store, conversation.workspace_id, input)
    await checkWithNetworks(services, conversation.workspace_id, draft).catch(cause => {
      throw asRefusal(cause)
    })
  },
  run({ services, touch, conversation }, input) {
    const place = { workspaceId: conversation.workspace_id, missionId: conversation.id }
    const draft = draftOf(services.store, place.workspaceId, input)
    try {
      return { postId: proposePost(services, touch, place, draft) }
    } catch (cause) {
      throw asRefusal(cause)
    }
  },
})

function draftOf(
  store: Store,
  workspaceId: string,
  { text, accounts, mediaIds = [], time, reason }: z.output<typeof proposal>,
): PostDraft {
  const { connectionId } = accountsState(store, workspaceId)
  if (!connectionId)
    throw new Refusal(
      'PRECONDITION_FAILED',
      'No social account is connected. Keep the draft in a document, and tell the founder.',
    )
  const media = mediaIds.map(mediaId => ({ mediaId }))
  const settingsOn = usualSettings(store, workspaceId, media)
  return {
    connectionId,
    text,
    media,
    destinations: accounts.map(({ accountId, caption = null }) => ({
      accountId,
      caption,
      settings: settingsOn(accountId),
    })),
    time: time ?? { kind: 'on_approval' },
    reason,
  }
}

const asRefusal = (cause: unknown) =>
  cause instanceof UnfitPost ? new Refusal('BAD_REQUEST', cause.message) : cause
