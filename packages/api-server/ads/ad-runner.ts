// Carries out what the founder approved of an ad. The networks are read before, to hold it against what was really
// spent, and afterwards, to see what became of it where the answer gets lost.
import { type AdDraft, runAdAction } from '@quorvane/operating-contracts'
import type { z } from 'zod'
import type { Services } from '../context.ts'
import { executor, type Settlement } from '../decisions/executor.ts'
import { adOptionsSchema, type NetworkAd } from '../integrations/tool-server/ad-tools.ts'
import { askOnce } from '../integrations/tool-server/ask-once.ts'
import type { SocialTools } from '../integrations/tool-server/social-tools.ts'
import { Refusal } from '../refusal.ts'
import { handOverMedia } from '../social/hand-over-media.ts'
import { findPost, postRecord } from '../social/post.ts'
import type { Store } from '../store/store.ts'
import { type Ad, changeAd, findAd, mostDailyCents } from './ad.ts'
import { type AdNetwork, requireAdConnection, withAdNetwork } from './ad-network.ts'
import { requireRoom } from './ceiling.ts'
import { isOn, onNetwork, readReport } from './read-report.ts'

export type AdPayload = z.output<typeof runAdAction.payload>

export const adRunner = executor(runAdAction, {
  place: () => '/growth?tab=ads',

  check({ services: { store }, action }, payload) {
    requireAdConnection(store, action.workspace_id)
    requirePossible(store, action.workspace_id, payload)
  },

  async outside({ services, action, executionId }, payload): Promise<Settlement> {
    const { store } = services
    const workspaceId = action.workspace_id
    return withAdNetwork(services, workspaceId, async network => {
      await readReport(store, workspaceId, network)
      requirePossible(store, workspaceId, payload)
      const order = await orderOf(services, workspaceId, network, payload)
      const reply = await askOnce(network.server, network.tools.run, order, executionId)
      const said = reply?.message ? ` It says: ${reply.message}` : ''
      if (reply?.status === 'rejected') return { state: 'failed', summary: `The network refused.${said}` }
      const after = await readReport(store, workspaceId, network).catch(() => null)
      const there = after && onNetwork(after.ads, findAd(store, workspaceId, payload.adId))
      if (reply || (there && hasHappened(payload, there)))
        return { state: 'succeeded', summary: `${DONE[payload.intent.op]}${said}` }
      return {
        state: 'unconfirmed',
        summary:
          'The network did not say whether it happened. Look there, then say in Growth what you found.',
      }
    })
  },

  settled({ services: { store }, action, touch }, { adId, intent }, state) {
    const ad = findAd(store, action.workspace_id, adId)
    touch({ workspaceId: action.workspace_id, entity: 'social', id: adId })
    if (intent.op === 'launch' || intent.op === 'boost') {
      if (state !== 'unconfirmed')
        changeAd(store, touch, ad, { status: state === 'succeeded' ? 'active' : state })
    } else if (state === 'succeeded')
      changeAd(store, touch, ad, {
        ...(intent.op === 'budget' && {
          dailyBudgetCents: intent.dailyBudgetCents,
          actualDailyCents: intent.dailyBudgetCents,
          lastError: null,
        }),
        ...((intent.op === 'resume' || ad.status === 'mismatch') && { status: 'active' }),
      })
  },
})

const DONE = {
  launch: 'The ad is on its way.',
  boost: 'The post is being promoted.',
  budget: 'The budget was changed.',
  resume: 'The ad runs again.',
}

/** The ad must be as the founder saw it, and what it can spend must fit under the ceiling. */
export function requirePossible(
  store: Store,
  workspaceId: string,
  { adId, intent, ad: seen, currency }: AdPayload,
) {
  const isNew = intent.op === 'launch' || intent.op === 'boost'
  const ad = isNew ? null : findAd(store, workspaceId, adId)
  const endsAt = isNew ? intent.endsAt : ad!.endsAt
  if (!endsAt || endsAt <= store.now().toISOString())
    throw new Refusal('CONFLICT', 'The last day of this ad has passed.')
  const before = ad && beforeChange(ad, intent)
  if (before && (before.dailyBudgetCents !== seen?.dailyBudgetCents || endsAt !== seen.endsAt))
    throw new Refusal('CONFLICT', 'This ad changed since it was proposed. Propose the change again.')
  const dailyCents = 'dailyBudgetCents' in intent ? intent.dailyBudgetCents : before!.dailyBudgetCents
  // Spending less must always be possible.
  if (intent.op === 'budget' && dailyCents <= (ad!.actualDailyCents ?? ad!.dailyBudgetCents)) return
  requireRoom(store, workspaceId, { adId, dailyCents, endsAt, currency })
}

/** What a change starts from. An ad that runs again spends what the network has, not what was once approved. */
export const beforeChange = (ad: Ad, { op }: AdDraft) => ({
  dailyBudgetCents: op === 'resume' ? mostDailyCents(ad) : ad.dailyBudgetCents,
  endsAt: ad.endsAt,
  audience: ad.audience ?? null,
})

async function orderOf(
  { store }: Services,
  workspaceId: string,
  network: AdNetwork,
  payload: AdPayload,
): Promise<Record<string, unknown>> {
  const { adId, intent, currency } = payload
  if (intent.op === 'budget' || intent.op === 'resume') {
    const { provider_ad_id: ad } = findAd(store, workspaceId, adId)
    return { ...(intent.op === 'budget' && { dailyBudgetCents: intent.dailyBudgetCents }), op: intent.op, ad }
  }
  const { op, accountId, adAccountId, dailyBudgetCents, endsAt, audience } = intent
  const { social } = network
  await requireSamePayer(network, social, payload, intent)
  const common = {
    op,
    reference: adId,
    account: accountId,
    adAccount: adAccountId,
    dailyBudgetCents,
    currency,
    endsAt,
    audience,
  }
  if (intent.op === 'boost')
    return {
      ...common,
      goal: intent.goal,
      post: publishedAt(store, workspaceId, intent.postId, accountId).postUrl,
    }
  const { headline, body, linkUrl, callToAction, mediaId } = intent
  if (!social) throw new Refusal('PRECONDITION_FAILED', 'The tool server takes no images any more.')
  const [image] = await handOverMedia(store, workspaceId, network.server, social, [{ mediaId }])
  return { ...common, headline, text: body, link: linkUrl, callToAction, image }
}

/** Another server may stand at the connection by now, and call other accounts the same. */
async function requireSamePayer(
  network: AdNetwork,
  social: SocialTools | null,
  { labels, currency }: AdPayload,
  { accountId, adAccountId }: { accountId: string; adAccountId: string },
) {
  const options = await network.read('options', { account: accountId }, adOptionsSchema)
  const payer = options.adAccounts.find(({ id }) => id === adAccountId)
  const account = social?.accounts.find(({ id }) => id === accountId)
  if (payer?.name !== labels.adAccount || account?.label !== labels.account || options.currency !== currency)
    throw new Refusal(
      'CONFLICT',
      'The account that would publish or pay for this ad is not the one that you approved. Propose the ad anew.',
    )
}

/** Only what stands on the network can be promoted there. */
export function publishedAt(store: Store, workspaceId: string, postId: string, accountId: string) {
  const { intent, destinations } = postRecord(store, findPost(store, workspaceId, postId))
  const there = destinations.find(one => one.accountId === accountId && one.status === 'published')
  if (!there?.postUrl)
    throw new Refusal(
      'PRECONDITION_FAILED',
      'This post is not published on this account, so it can’t be boosted.',
    )
  return { ...there, text: intent.text }
}

const hasHappened = ({ intent }: AdPayload, there: NetworkAd) =>
  intent.op === 'budget'
    ? there.dailyBudgetCents === intent.dailyBudgetCents
    : intent.op !== 'resume' || isOn(there)
