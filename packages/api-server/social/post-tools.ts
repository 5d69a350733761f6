import { isPublishable, publishPostAction } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { replace } from '../decisions/propose.ts'
import { waitingOf } from '../decisions/waiting.ts'
import { agentTool } from '../host-tools/agent-tool.ts'
import { GO_ON, partOf } from '../host-tools/list-parts.ts'
import { outward } from '../host-tools/outward-words.ts'
import { correctedCuts } from '../productions/renders.ts'
import { Refusal } from '../refusal.ts'
import { idOf, madeId } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { whyNoNumbers } from './analytics-plan.ts'
import { shownPost } from './film-posts.ts'
import { actionOfPost, postsOf } from './post.ts'
import { checkWithNetworks, type PostDraft, proposePost, timeInput, UnfitPost } from './propose-post.ts'
import { WHERE_TO_CONNECT } from './publishing.ts'
import type { PostMetric } from './records.ts'
import { accountsState } from './social-accounts.ts'
import { usualSettings } from './usual-settings.ts'

const NEWEST = 50

const SIGNED_OUT =
  'Its network signed it out. Only the founder can sign in there again, under Settings → Integrations.'

const NO_NUMBERS =
  'None come in before the founder adds analytics to the company’s Zernio plan, on Zernio’s billing page.'

export const readPostsTool = agentTool({
  name: 'read_social_posts',
  description:
    'The social accounts to which the company publishes, and its posts with where they stand and what they earned a day and a week after they were published, the newest first. Read it before you propose a post, so that nothing is said twice. What the founder posts on the networks themselves isn’t among them, and stands only in Growth’s Results.',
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
      ...(!selectedIds.length && { whereToConnect: WHERE_TO_CONNECT }),
      accounts: accounts
        .filter(account => selectedIds.includes(account.id))
        .flatMap(account => {
          const { id, label, platform, status } = account
          const row = { accountId: id, label, platform }
          if (isPublishable(account)) return row
          // Left out, it would pass for one that the company doesn’t have.
          return status === 'active' ? [] : { ...row, cannotPublish: SIGNED_OUT }
        }),
      ...(whyNoNumbers(store, workspaceId) && { noNumbers: NO_NUMBERS }),
      ...posts,
      posts: part.map(row => {
        const { status, intent, scheduledAt, approvedAt, retryableUntil, destinations } = shownPost(
          store,
          row,
        )
        const accounts = destinations.map(({ accountId, platform, label, postUrl, error }) => {
          const caption = intent.destinations.find(one => one.accountId === accountId)?.caption ?? intent.text
          return {
            // The same name on several networks is the rule.
            platform,
            label,
            // Numbers are earned by the words that stood there.
            ...(caption !== intent.text && { caption }),
            postUrl,
            error,
            numbers: numbersOf(store, row.id, accountId),
          }
        })
        const { rejection_reason: whyCancelled } = actionOfPost(store, row)
        return {
          postId: row.id,
          status,
          // What the founder said of it holds for posts of other agents, too.
          ...(whyCancelled && { whyCancelled }),
          text: intent.text,
          // Whoever posts it anew needs them, and whoever shall choose another picture.
          mediaIds: intent.media.map(({ mediaId }) => mediaId),
          scheduledAt,
          approvedAt,
          // Whoever proposes the same anew puts it before the founder twice.
          ...(retryableUntil && { founderCanRetryUntil: retryableUntil }),
          accounts,
        }
      }),
    }
  },
})

/** By the age in days at which they were read. */
const numbersOf = (store: Store, postId: string, accountId: string) =>
  Object.fromEntries(
    store
      .all<{ day: number; metrics: string }>(
        'SELECT day, metrics FROM post_readings WHERE post_id = ? AND account_id = ? ORDER BY day',
        postId,
        accountId,
      )
      .map(({ day, metrics }) => [
        `after ${day} ${day === 1 ? 'day' : 'days'}`,
        Object.fromEntries((JSON.parse(metrics) as PostMetric[]).map(({ id, value }) => [id, value])),
      ]),
  )

const proposal = z.object({
  text: outward(z.string().max(20_000)).describe(
    'What every account posts that has no caption of its own, in plain text.',
  ),
  accounts: z
    .array(z.object({ accountId: madeId, caption: outward(z.string().max(20_000)).optional() }))
    .min(1)
    .max(100),
  mediaIds: z
    .array(idOf('media'))
    .max(10)
    .optional()
    .describe('Pictures or films of the library, which read_assets lists.'),
  time: timeInput
    .optional()
    .describe(
      'Left out: as soon as it is approved. Once the time you name has passed, it can’t be approved any more.',
    ),
  insteadOf: idOf('social_posts')
    .optional()
    .describe('The postId of a post that you proposed here and now correct. It then no longer waits.'),
  reason: z.string().trim().min(1).max(2000).describe('For the founder: why this post, and why now.'),
})
export const proposePostTool = agentTool({
  name: 'propose_social_post',
  description:
    'Propose a post to one or more social accounts. The founder sees exactly these words and approves or rejects them; nothing is published before. No turn of yours begins when it is published, or when the founder cancels it: you hear of it with the next. Instagram needs an image or a video. TikTok posts can only be proposed by the founder.',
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
    // Both would wait side by side, and be published.
    const corrected = waitingOf(services.store, place.workspaceId, publishPostAction).filter(
      ({ mission_id, payload: { postId, reason } }) =>
        // The founder's own posts have no reason.
        mission_id === conversation.id && postId === input.insteadOf && reason !== null,
    )
    if (input.insteadOf && !corrected.length)
      throw new Refusal(
        'CONFLICT',
        'Only a post that you proposed in this conversation, and that still waits for the founder, can be corrected so. One that is scheduled goes out all the same, unless the founder cancels it under Growth.',
      )
    try {
      const postId = proposePost(services, touch, place, draft)
      replace(services.store, touch, place.workspaceId, corrected)
      return { postId, ...earlierFilm(services.store, place.workspaceId, input.mediaIds) }
    } catch (cause) {
      throw asRefusal(cause)
    }
  },
})

/** An agent that posted a film before still has its id, and isn't told of the correction. */
function earlierFilm(store: Store, workspaceId: string, mediaIds: string[] = []) {
  const [[earlier, latest] = []] = correctedCuts(store, workspaceId, mediaIds)
  return (
    earlier && {
      correctedSince: `This shows the film ${earlier}, which was corrected since, as ${latest}. Unless the earlier one was asked for, propose the post again with that, insteadOf this one.`,
    }
  )
}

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
