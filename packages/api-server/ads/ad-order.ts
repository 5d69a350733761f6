/*
 * Turns an approved launch or boost into the order that is sent to the network. `orderOf` first
 * has the accounts and the currency checked again, then takes one of two paths: a boost looks up
 * the post's id on the network, while a launch uploads its picture and carries the address.
 * Nothing is started here; the order goes back to the caller.
 */
import type { AdDraft } from '@quorvane/operating-contracts'
import { uploadFile } from '../integrations/zernio/media.ts'
import type { AdOrder } from '../integrations/zernio/run-ads.ts'
import type { Means } from '../means.ts'
import { storedFiles } from '../media/stored-files.ts'
import { Refusal } from '../refusal.ts'
import { findPost, postRecord } from '../social/post.ts'
import type { OpenPublishing } from '../social/publishing.ts'
import type { Store } from '../store/store.ts'
import { adOptions } from './ad-options.ts'
import type { AdPayload } from './ad-payload.ts'

/** What the network is asked for to start an approved ad, with its picture uploaded. */
export async function orderOf(
  services: Means,
  workspaceId: string,
  publishing: OpenPublishing,
  payload: AdPayload,
  intent: Extract<AdDraft, { op: 'launch' | 'boost' }>,
): Promise<AdOrder> {
  const { store } = services
  // Comes before the upload, so that a refused ad leaves no picture on the network.
  await requireSamePayer(services, workspaceId, publishing, payload, intent)
  const { accountId, adAccountId, dailyBudgetCents, endsAt, audience } = intent
  const { name, platform } = payload.labels
  const common = {
    reference: payload.adId,
    name,
    platform,
    accountId,
    adAccountId,
    dailyBudgetCents,
    endsAt,
    audience,
  }
  // A boost promotes what is already published, so it needs no picture or words of its own.
  if (intent.op === 'boost') {
    const { networkPostId } = publishedAt(store, workspaceId, intent.postId, accountId)
    return { ...common, kind: 'boost', goal: intent.goal, networkPostId }
  }
  const { headline, body, linkUrl, callToAction, mediaId } = intent
  const [image] = storedFiles(store, workspaceId, [mediaId])
  const { path, title, mimeType } = image!
  const imageUrl = await uploadFile(publishing.access, { path, name: title, type: mimeType })
  return { ...common, kind: 'launch', headline, body, linkUrl, callToAction, imageUrl }
}

/** Another profile may stand at the connection by now. Accounts are known by their ids: names change. */
async function requireSamePayer(
  services: Means,
  workspaceId: string,
  { accounts }: OpenPublishing,
  { currency }: AdPayload,
  { accountId, adAccountId }: { accountId: string; adAccountId: string },
) {
  // Read anew from the network, since the approval may be older than the present accounts.
  const options = await adOptions(services, workspaceId, accountId)
  const payer = options.adAccounts.find(({ id }) => id === adAccountId)
  // A payer that is gone counts like an unusable one. The currency is compared because the budget
  // is a bare number of cents: 500 approved in EUR must not be spent as 500 in USD, even if both
  // ids still match.
  if (!payer?.usable || !accounts.some(({ id }) => id === accountId) || options.currency !== currency)
    throw new Refusal(
      'CONFLICT',
      'The account that would publish or pay for this ad is not the one that you approved. Propose the ad anew.',
    )
}

/** Only what stands on the network can be promoted there. */
export function publishedAt(store: Store, workspaceId: string, postId: string, accountId: string) {
  // The post must be published on this very account: one that is out on a first account but failed
  // on a second is refused for the second. An empty caption counts as the account's own text; only
  // a missing one falls back to the common text.
  const row = findPost(store, workspaceId, postId)
  const { intent, destinations } = postRecord(store, row)
  const there = destinations.find(one => one.accountId === accountId && one.status === 'published')
  if (!there || !row.network_post_id)
    throw new Refusal(
      'PRECONDITION_FAILED',
      'This post is not published on this account, so it can’t be boosted.',
    )
  // Its own words there, which may differ from those on other accounts.
  const text = intent.destinations.find(one => one.accountId === accountId)?.caption ?? intent.text
  return { networkPostId: row.network_post_id, text }
}
