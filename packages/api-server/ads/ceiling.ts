// What ads may spend in a calendar month of the founder's.
import { type AdCeiling, dayIn, lastDayOf, maxSpendThisMonth } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { timezoneOf } from '../automations/schedule.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { type Ad, adsOf, spendOf } from './ad.ts'

const SPENDING = ['creating', 'active', 'mismatch']

/** What an ad that runs can still spend this month; nothing when it doesn't. */
function committedBy({ status, dailyBudgetCents, endsAt }: Ad, spentToday: number, now: Date, zone: string) {
  if (!SPENDING.includes(status) || !endsAt) return 0
  const most = maxSpendThisMonth(dailyBudgetCents, now, lastDayOf(endsAt, zone), zone)
  return Math.max(0, most - spentToday)
}

export function ceilingOf(store: Store, workspaceId: string): AdCeiling {
  const now = store.now()
  const zone = timezoneOf(store, workspaceId)
  const today = dayIn(now, zone)
  const set = store.get<{ currency: string; cents: number; revision: number }>(
    'SELECT currency, cents, revision FROM ad_ceilings WHERE workspace_id = ?',
    workspaceId,
  )
  const { currency, cents: ceilingCents, revision } = set ?? { currency: 'USD', cents: 0, revision: 0 }
  const spentToday = spendOf(store, workspaceId, today)
  const sum = (amounts: Iterable<number>) => [...amounts].reduce((all, one) => all + one, 0)
  const spentCents = sum(spendOf(store, workspaceId, `${today.slice(0, 7)}-01`).values())
  const committedCents = sum(
    adsOf(store, workspaceId).map(ad => committedBy(ad, spentToday.get(ad.id) ?? 0, now, zone)),
  )
  return {
    currency,
    ceilingCents,
    spentCents,
    committedCents,
    leftCents: Math.max(0, ceilingCents - spentCents - committedCents),
    revision,
  }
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
