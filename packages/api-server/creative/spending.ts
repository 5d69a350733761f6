// What may be spent on generated videos. All money is counted here: whole cents of the estimates that were approved,
// since fal reports no bill.
import { CREATIVE_MODES, type CreativePolicy, DAY_MS, dayIn, money } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { timezoneOf, todayOf } from '../account/clock.ts'
import { Refusal } from '../refusal.ts'
import { requireCurrent, seenRevision } from '../store/current.ts'
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'

const DEFAULT: CreativePolicy = {
  version: 1,
  revision: 0,
  mode: 'per_generation',
  paused: false,
  defaultTaskLimitCents: 2000,
  dailyLimitCents: null,
  maxAttempts: 6,
}

export function policyOf(store: Store, workspaceId: string): CreativePolicy {
  const row = store.get<{ policy: string }>(
    'SELECT policy FROM creative_policies WHERE workspace_id = ?',
    workspaceId,
  )
  return row ? JSON.parse(row.policy) : DEFAULT
}

const cents = z.int().min(0).max(100_000_000)
const policyInput = z
  .strictObject({
    version: z.literal(1),
    revision: seenRevision,
    mode: z.enum(CREATIVE_MODES),
    paused: z.boolean(),
    defaultTaskLimitCents: cents,
    dailyLimitCents: cents.nullable(),
    maxAttempts: z.int().min(1).max(30),
  })
  .refine(
    ({ mode, defaultTaskLimitCents: task, dailyLimitCents: day }) =>
      mode === 'per_generation' || (task > 0 && day !== null && day >= task),
    'Set a positive task limit and a daily limit at least as large.',
  )

export const getCreativePolicy = inWorkspace.query(
  ({ ctx: { store, workspace } }): CreativePolicy => policyOf(store, workspace.id),
)

export const setCreativePolicy = inWorkspace
  .input(z.object({ expectedRevision: seenRevision, policy: policyInput }))
  .mutation(
    ({ ctx: { store, workspace }, input: { expectedRevision, policy } }): CreativePolicy =>
      store.write(touch => {
        const { revision, mode } = policyOf(store, workspace.id)
        requireCurrent(revision, expectedRevision)
        const next = { ...policy, revision: revision + 1 }
        store.run(
          `INSERT INTO creative_policies (workspace_id, policy) VALUES (?, ?)
         ON CONFLICT (workspace_id) DO UPDATE SET policy = excluded.policy`,
          workspace.id,
          JSON.stringify(next),
        )
        if (next.mode !== mode)
          store.run(
            'UPDATE creative_policies SET mode_since = ? WHERE workspace_id = ?',
            store.now().toISOString(),
            workspace.id,
          )
        touch({ workspaceId: workspace.id, entity: 'video' })
        return next
      }),
  )

/**
 * Whether a video (action a, with what became of it in g) costs money, or may: all do but those that fal refused before
 * it took them on.
 */
export const MAY_COST = `NOT (g.request_id IS NULL
  AND (g.state IS 'failed' OR (g.state IS NULL AND a.status NOT IN ('Approved', 'Executed'))))`

/** Estimates of what fal was asked for today, also where nobody knows whether it took the request on. */
function spentToday(store: Store, workspaceId: string): number {
  const zone = timezoneOf(store, workspaceId)
  const today = todayOf(store, workspaceId)
  return store
    .all<{ cents: number; submitted_at: string }>(
      `SELECT json_extract(a.payload, '$.quote.estimatedCostCents') AS cents, g.submitted_at
       FROM generations g JOIN actions a ON a.id = g.action_id
       WHERE g.workspace_id = ? AND g.submitted_at > ? AND ${MAY_COST}`,
      workspaceId,
      fromNow(store, -2 * DAY_MS),
    )
    .filter(({ submitted_at }) => dayIn(new Date(submitted_at), zone) === today)
    .reduce((all, { cents }) => all + cents, 0)
}

/** Refuses what the founder's own limits don't allow; asked when a request is approved and again before it goes out. */
export function requireAllowed(store: Store, workspaceId: string, costCents: number) {
  const { paused, dailyLimitCents } = policyOf(store, workspaceId)
  if (paused) throw new Refusal('PRECONDITION_FAILED', 'New creative spending is paused in Settings.')
  if (dailyLimitCents === null) return
  const left = Math.max(0, dailyLimitCents - spentToday(store, workspaceId))
  if (costCents > left)
    throw new Refusal(
      'PRECONDITION_FAILED',
      `This is estimated at ${money(costCents, 'USD')}, but only ${money(left, 'USD')} of today’s limit for videos is left.`,
    )
}
