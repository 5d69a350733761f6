// Carries out what the founder approved of an ad. The networks are read before, to hold it against what was really
// spent, and afterwards, to see what became of it where the answer gets lost.
import { type AdDraft, runAdAction } from '@quorvane/operating-contracts'
import { todayOf } from '../account/clock.ts'
import { executor, type Settlement } from '../decisions/executor.ts'
import { type NetworkAd, readAd, readAds } from '../integrations/zernio/ads.ts'
import type { Sent } from '../integrations/zernio/ask-zernio.ts'
import { changeAdBudget, startAd, switchAd } from '../integrations/zernio/run-ads.ts'
import { Refusal } from '../refusal.ts'
import { type OpenPublishing, requirePublishing, requireSwitchedOn } from '../social/publishing.ts'
import type { Store } from '../store/store.ts'
import { type Ad, changeAd, findAd, mostDailyCents } from './ad.ts'
import { approvedDailyCents, hasHappened, settlementOf } from './ad-changes.ts'
import { orderOf } from './ad-order.ts'
import type { AdPayload } from './ad-payload.ts'
import { bringInLine } from './bring-in-line.ts'
import { requireRoom } from './ceiling.ts'
import { onNetwork } from './match-ads.ts'
import { readReport } from './read-report.ts'

export const adRunner = executor(runAdAction, {
  asksLater: true,
  place: () => '/growth?tab=ads',

  check({ services, action }, payload) {
    requireAccount(requirePublishing(services, action.workspace_id), payload)
    requirePossible(services.store, action.workspace_id, payload)
  },

  async outside({ services, action, executionId, tryWrite }, payload): Promise<Settlement> {
    const { store } = services
    const workspaceId = action.workspace_id
    const publishing = requirePublishing(services, workspaceId)
    requireAccount(publishing, payload)
    await readReport(services, workspaceId)
    requirePossible(store, workspaceId, payload)
    const { intent, adId } = payload
    const sent =
      intent.op === 'launch' || intent.op === 'boost'
        ? await orderOf(services, workspaceId, publishing, payload, intent).then(order =>
            tryWrite(() => startAd(publishing.access, order, executionId)),
          )
        : await tryWrite(() => alter(store, publishing, payload, intent))
    if (sent.state === 'refused') return { state: 'failed', summary: sent.reason }
    const own = findAd(store, workspaceId, adId)
    const there = await findOnNetwork(publishing, own, sent, todayOf(store, workspaceId)).catch(() => null)
    if (sent.state === 'unconfirmed' && !(there && hasHappened(payload, there)))
      return {
        state: 'unconfirmed',
        summary:
          'The network did not say whether it happened. Quorvane keeps looking. If ten minutes bring nothing, look there, then say in Growth what you found.',
      }
    const settlement = settlementOf(payload, there)
    if (!there) return settlement
    if (settlement.state === 'failed') {
      store.write(touch => changeAd(store, touch, own, { provider_ad_id: there.id, status: there.status }))
      return settlement
    }
    const fault = await bringInLine(services, publishing, asApproved(own, payload), there)
    return { ...settlement, summary: fault ?? settlement.summary }
  },

  settled({ services: { store }, action, touch }, payload, state) {
    const { adId, intent } = payload
    const ad = findAd(store, action.workspace_id, adId)
    touch({ workspaceId: action.workspace_id, entity: 'social', id: adId })
    if (intent.op === 'launch' || intent.op === 'boost') {
      if (state === 'unconfirmed') return
      // One that ran otherwise than approved was stopped already.
      if (state === 'failed' || !ad.lastError)
        changeAd(store, touch, ad, { status: state === 'succeeded' ? 'active' : state })
    } else if (state === 'succeeded') {
      const { dailyBudgetCents } = asApproved(ad, payload)
      changeAd(store, touch, ad, { dailyBudgetCents, actualDailyCents: dailyBudgetCents })
      if (intent.op === 'resume' && !ad.lastError) changeAd(store, touch, ad, { status: 'active' })
    }
  },
})

/** One that runs already is changed and resumed whatever is switched off since. */
const requireAccount = (publishing: OpenPublishing, { intent }: AdPayload) =>
  'accountId' in intent && requireSwitchedOn(publishing, [intent], 'ad')

/** The ad with what this approval makes of it. */
const asApproved = (ad: Ad, payload: AdPayload): Ad => ({
  ...ad,
  dailyBudgetCents: approvedDailyCents(payload) ?? ad.dailyBudgetCents,
})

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

async function alter(
  store: Store,
  { access }: OpenPublishing,
  { adId }: AdPayload,
  intent: Extract<AdDraft, { op: 'budget' | 'resume' }>,
): Promise<Sent> {
  const { provider_ad_id: id } = store.get<{ provider_ad_id: string }>(
    'SELECT provider_ad_id FROM ads WHERE id = ?',
    adId,
  )!
  return intent.op === 'budget'
    ? changeAdBudget(access, id, intent.dailyBudgetCents)
    : switchAd(access, id, 'active')
}

/** As it stands after a change; where the answer got lost, among all of them. */
async function findOnNetwork(
  { access, profileId }: OpenPublishing,
  own: Ad,
  sent: Sent<{ ad?: NetworkAd }>,
  today: string,
): Promise<NetworkAd | null> {
  const id = (sent.state === 'done' && sent.ad?.id) || own.provider_ad_id
  if (id) return readAd(access, id)
  const { ads } = await readAds(access, { profileId, from: today, to: today })
  return onNetwork(ads, own) ?? null
}
