import { adActionTitle, addDays, dayIn, type LaunchDraft } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { timezoneOf } from '../account/clock.ts'
import type { Services } from '../context.ts'
import { Refusal } from '../refusal.ts'
import { publishingOf } from '../social/publishing.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { type Ad, adsOf, mostDailyCents } from './ad.ts'
import { isOn } from './ad-changes.ts'
import type { AdPayload } from './ad-payload.ts'
import { ceilingOf } from './ceiling.ts'
import { type PaidAd, seriesOf, totalsOf } from './figures.ts'
import { withKnown } from './known-ads.ts'
import { ownAdFinder } from './match-ads.ts'
import { type Days, paidAds } from './paid-ads.ts'
import type { AdsReport, ListedAd, PendingAd, UnconfirmedAdChange } from './records.ts'
import { changesToAskAbout, lookAtAds } from './unconfirmed-changes.ts'

const days = z.union([z.literal(7), z.literal(28), z.literal(90)])

/** Asks the networks at this moment. */
export const listAds = inWorkspace
  .input(z.object({ input: z.object({ days }) }))
  .query(async ({ ctx, input: { input } }): Promise<AdsReport> => {
    const { store, workspace } = ctx
    const zone = timezoneOf(store, workspace.id)
    const toDate = dayIn(store.now(), zone)
    const fromDate = addDays(toDate, 1 - input.days)
    const now = { from: fromDate, to: toDate }
    const before = { from: addDays(fromDate, -input.days), to: addDays(fromDate, -1) }
    const isConnected = publishingOf(store, workspace.id) !== null
    const live = isConnected ? await liveAds(ctx, workspace.id, now, before) : null
    const own = adsOf(store, workspace.id)
    const told = live?.found ?? null
    const { ads, previous, days } = withKnown(store, workspace.id, { own, told, now, before })
    const findOwn = ownAdFinder(own)
    const listed = ads
      .map(ad => ({ ad, own: findOwn(ad) }))
      .filter(({ ad, own }) => own || isOn(ad) || ad.spendCents || ad.results)
    const isListed = new Set(listed.map(entry => entry.own))
    const unconfirmed = unconfirmedOf(store, workspace.id)
    return {
      connected: isConnected || ads.length > 0 || unconfirmed.length > 0,
      ceiling: ceilingOf(store, workspace.id),
      period: { fromDate, toDate },
      errors: live?.errors ?? [],
      unconfirmed,
      pending: own
        .filter(one => !isListed.has(one) && isPending(one, fromDate, zone))
        .map(ad => pendingAd(store, ad)),
      totals: totalsOf(ads, previous),
      series: seriesOf(days),
      ads: listed.map(({ ad, own }) => listedAd(store, ad, own, isConnected)),
    }
  })

/** What waits here must be seen and settled also while no network can be read. */
async function liveAds(services: Services, workspaceId: string, now: Days, before: Days) {
  try {
    await lookAtAds(services, workspaceId)
    const found = await paidAds(services, workspaceId, now, before)
    return { found, errors: found.errors }
  } catch (cause) {
    if (!(cause instanceof Refusal)) throw cause
    return { found: null, errors: [cause.message] }
  }
}

const isPending = ({ status, updated_at }: Ad, fromDate: string, zone: string) =>
  status === 'awaiting_approval' ||
  status === 'creating' ||
  (status !== 'cancelled' && dayIn(new Date(updated_at), zone) >= fromDate)

const REFUSED = ['failed', 'rejected', 'error']

function refusedOf(store: Store, { status, action_id }: Ad): { refused?: LaunchDraft } {
  const action = REFUSED.includes(status)
    ? store.get<{ payload: string }>('SELECT payload FROM actions WHERE id = ?', action_id)
    : undefined
  const intent = action && (JSON.parse(action.payload) as AdPayload).intent
  return intent?.op === 'launch' ? { refused: intent } : {}
}

const pendingAd = (store: Store, ad: Ad): PendingAd => ({
  adId: ad.id,
  name: ad.name,
  platform: ad.platform,
  status: ad.status,
  dailyBudgetCents: ad.dailyBudgetCents,
  currency: ad.currency,
  endsAt: ad.endsAt,
  lastError: ad.lastError,
  ...refusedOf(store, ad),
})

function listedAd(
  store: Store,
  { id, name, platform, status, currency, spendCents, results, revenueCents }: PaidAd,
  own: Ad | undefined,
  isConnected: boolean,
): ListedAd {
  const hasEnded = !own?.endsAt || own.endsAt <= store.now().toISOString()
  return {
    id,
    name,
    platform,
    status,
    currency,
    spendCents,
    results: Math.round(results),
    costPerResultCents: results ? Math.round(spendCents / results) : null,
    roas: spendCents ? revenueCents / spendCents : 0,
    canChange: isConnected && !hasEnded && ['active', 'paused', 'mismatch'].includes(own!.status),
    ...(own && {
      quorvane: {
        adId: own.id,
        status: own.status,
        lastError: own.lastError,
        dailyBudgetCents: own.dailyBudgetCents,
        resumedDailyCents: mostDailyCents(own),
        endsAt: own.endsAt,
        ...refusedOf(store, own),
      },
    }),
  }
}

const unconfirmedOf = (store: Store, workspaceId: string): UnconfirmedAdChange[] =>
  changesToAskAbout(store, workspaceId).map(({ id, summary, payload }) => ({
    executionId: id,
    title: adActionTitle(payload) ?? 'Ad',
    name: payload.labels.name,
    summary,
  }))
