// What ads may spend in a calendar month of the founder's.
import {
  type AdCeiling,
  type AdDraft,
  ceilingRefusal,
  DAY_MS,
  dayIn,
  lastDayOf,
  maxSpendThisMonth,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import { timezoneOf } from '../account/clock.ts'
import { Refusal } from '../refusal.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { type Ad, mostDailyCents, runningAds, STOPPED, spendOf } from './ad.ts'
import { changesUnderWay } from './ad-changes.ts'

/** Neither approved, nor shown to anyone any more. */
const IDLE = ['awaiting_approval', ...STOPPED]

/** What an ad can still spend this month. */
function committedBy(ad: Ad, changes: AdDraft[], spentToday: number, now: Date, zone: string) {
  const mayRun = !IDLE.includes(ad.status) || changes.some(({ op }) => op === 'resume')
  if (!mayRun || !ad.endsAt) return 0
  const budgets = changes.flatMap(change => (change.op === 'budget' ? change.dailyBudgetCents : []))
  // One that couldn't be paused after its last day goes on for as long as its network says so.
  const runsOn = ad.status === 'mismatch' && !ad.isUnfollowed && ad.endsAt <= now.toISOString()
  const endsAt = runsOn ? new Date(now.getTime() + LONGEST_MONTH_MS).toISOString() : ad.endsAt
  return stillToSpend(Math.max(mostDailyCents(ad), ...budgets), endsAt, spentToday, now, zone)
}

const LONGEST_MONTH_MS = 31 * DAY_MS

/** Today counts whole, less what it took already. What it took beyond the budget makes no later day cheaper. */
const stillToSpend = (daily: number, endsAt: string, spentToday: number, now: Date, zone: string) =>
  Math.max(0, maxSpendThisMonth(daily, now, lastDayOf(endsAt, zone), zone) - Math.min(spentToday, daily))

/** `without` leaves out what one ad can still spend, to ask whether that still fits. */
export function ceilingOf(store: Store, workspaceId: string, without?: string): AdCeiling {
  const now = store.now()
  const zone = timezoneOf(store, workspaceId)
  const today = dayIn(now, zone)
  const set = store.get<{ currency: string; cents: number; revision: number }>(
    'SELECT currency, cents, revision FROM ad_ceilings WHERE workspace_id = ?',
    workspaceId,
  )
  const { currency, cents: ceilingCents, revision } = set ?? { currency: 'USD', cents: 0, revision: 0 }
  const changes = changesUnderWay(store, workspaceId)
  const spentToday = spendOf(store, workspaceId, today)
  // What was paid in another currency, under an earlier ceiling, is no part of this one's amounts.
  const { spentCents } = store.get<{ spentCents: number }>(
    `SELECT ifnull(sum(cents), 0) AS spentCents FROM ad_spend s JOIN ads ON ads.id = s.ad_id
     WHERE s.workspace_id = ? AND s.day >= ? AND json_extract(ads.document, '$.currency') = ?`,
    workspaceId,
    `${today.slice(0, 7)}-01`,
    currency,
  )!
  const committedCents = runningAds(
    store,
    workspaceId,
    changes.map(({ adId }) => adId),
  )
    .filter(ad => ad.currency === currency && ad.id !== without)
    .map(ad => {
      const own = changes.flatMap(({ adId, intent }) => (adId === ad.id ? intent : []))
      return committedBy(ad, own, spentToday.get(ad.id) ?? 0, now, zone)
    })
    .reduce((all, one) => all + one, 0)
  return {
    currency,
    ceilingCents,
    spentCents,
    committedCents,
    leftCents: Math.max(0, ceilingCents - spentCents - committedCents),
    revision,
  }
}

interface Spending {
  adId: string
  dailyCents: number
  endsAt: string
  currency: string
}

/** Refuses what could go beyond this month's ceiling; asked when an ad is proposed, approved and started. */
export function requireRoom(
  store: Store,
  workspaceId: string,
  { adId, dailyCents, endsAt, currency }: Spending,
) {
  const ceiling = ceilingOf(store, workspaceId, adId)
  if (ceiling.ceilingCents && currency !== ceiling.currency)
    throw new Refusal(
      'PRECONDITION_FAILED',
      `This ad is paid in ${currency}, but the monthly ceiling is set in ${ceiling.currency}.`,
    )
  const now = store.now()
  const zone = timezoneOf(store, workspaceId)
  const today = dayIn(now, zone)
  const spentToday = spendOf(store, workspaceId, today).get(adId) ?? 0
  const refusal = ceilingRefusal(stillToSpend(dailyCents, endsAt, spentToday, now, zone), ceiling, today)
  if (refusal) throw new Refusal('PRECONDITION_FAILED', refusal)
}

export const getAdCeiling = inWorkspace.query(
  ({ ctx: { store, workspace } }): AdCeiling => ceilingOf(store, workspace.id),
)

const currency = z
  .string()
  .regex(/^[A-Z]{3}$/, 'A currency has three letters.')
  .meta({ examples: ['USD'] })

/** A lower one pauses no ad; it only lets no new one through. */
export const setAdCeiling = inWorkspace
  .input(
    z.object({
      input: z.object({
        amountCents: z.int().min(0).max(1e12),
        currency,
        expectedRevision: seenRevision,
      }),
    }),
  )
  .mutation(
    ({ ctx: { store, workspace }, input: { input } }): AdCeiling =>
      store.write(touch => {
        const { revision } = ceilingOf(store, workspace.id)
        requireCurrent(revision, input.expectedRevision)
        store.run(
          `INSERT INTO ad_ceilings (workspace_id, currency, cents, revision) VALUES (?, ?, ?, ?)
         ON CONFLICT (workspace_id) DO UPDATE SET currency = excluded.currency, cents = excluded.cents,
           revision = excluded.revision`,
          workspace.id,
          input.currency,
          input.amountCents,
          revision + 1,
        )
        touch({ workspaceId: workspace.id, entity: 'social' })
        return ceilingOf(store, workspace.id)
      }),
  )
