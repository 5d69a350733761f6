// What makes ads run, stop, and cost more or less.
import type { AdAudience, AdCallToAction, AdGoal } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { MARK, type NetworkAd, readAd, withAd } from './ads.ts'
import { changeZernio, type Sent, type ZernioAccess } from './ask-zernio.ts'
import { toUnits } from './money.ts'

interface CommonOrder {
  reference: string
  name: string
  platform: string
  accountId: string
  adAccountId: string
  dailyBudgetCents: number
  endsAt: string
  audience: AdAudience
}
export type AdOrder = CommonOrder &
  (
    | { kind: 'boost'; goal: AdGoal; networkPostId: string }
    | {
        kind: 'launch'
        headline: string
        body: string
        linkUrl: string
        callToAction: AdCallToAction
        imageUrl: string
      }
  )

/** Starts an ad once: the same `requestKey` is the same ad, unless the service failed at it. */
export function startAd(
  access: ZernioAccess,
  order: AdOrder,
  requestKey: string,
): Promise<Sent<{ ad: NetworkAd }>> {
  const { reference, name, accountId, adAccountId, dailyBudgetCents, endsAt, audience } = order
  const headers = { 'Idempotency-Key': requestKey }
  const common = {
    accountId,
    adAccountId,
    name,
    campaignName: `${MARK}${reference}`,
    budgetAmount: toUnits(dailyBudgetCents),
    budgetType: 'daily' as const,
    endDate: endsAt,
  }
  const reach =
    audience.kind === 'reach'
      ? {
          countries: audience.countries,
          // LinkedIn takes none.
          ...(order.platform !== 'linkedin' && { ageMin: audience.ageMin, ageMax: audience.ageMax }),
        }
      : {}
  if (order.kind === 'boost')
    return changeZernio(
      access,
      { isKeyed: true },
      (zernio, attempt) =>
        zernio.adcampaigns.boostPost({
          ...attempt,
          headers,
          body: { ...common, postId: order.networkPostId, goal: order.goal, targeting: reach },
        }),
      withAd,
    )
  const { headline, body, linkUrl, callToAction, imageUrl } = order
  return changeZernio(
    access,
    { isKeyed: true },
    (zernio, attempt) =>
      zernio.adcampaigns.createStandaloneAd({
        ...attempt,
        headers,
        body: {
          ...common,
          ...reach,
          ...(audience.kind === 'saved' && { savedTargetingId: audience.audienceId }),
          goal: 'traffic',
          headline,
          body,
          linkUrl,
          callToAction,
          imageUrl,
        },
      }),
    withAd,
  )
}

/** Setting the same budget again changes nothing, so a lost answer may be asked for again. */
export const changeAdBudget = (access: ZernioAccess, adId: string, dailyCents: number): Promise<Sent> =>
  changeZernio(
    access,
    { isKeyed: true },
    (zernio, attempt) =>
      zernio.adcampaigns.updateAd({
        ...attempt,
        path: { adId },
        body: { budget: { amount: toUnits(dailyCents), type: 'daily' } },
      }),
    withAd.transform(() => ({})),
  )

/** Also says no where the network left the ad as it was. */
export async function switchAd(
  access: ZernioAccess,
  adId: string,
  status: 'active' | 'paused',
): Promise<Sent> {
  let tries = 0
  const sent = await changeZernio(
    access,
    { isKeyed: true },
    (zernio, attempt) => {
      tries++
      return zernio.adcampaigns.updateAdStatus({ ...attempt, path: { adId }, body: { status } })
    },
    z.object({ updated: z.number() }),
  )
  if (sent.state !== 'done' || sent.updated) return sent
  const now = (await readAd(access, adId).catch(() => null))?.status
  if (now === status) return { state: 'done' }
  // An earlier try, whose answer got lost, may have switched it, and its network may be reviewing it since.
  if (!now || tries > 1) return { state: 'unconfirmed' }
  return { state: 'refused', reason: `The network left this ad as it was: ${now.replaceAll('_', ' ')}.` }
}
