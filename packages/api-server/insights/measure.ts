// New measurements: when the founder asks, and once for each day that has passed.
import {
  completedDays,
  type InsightQuery,
  insightDayCount,
  insightPeriodDates,
  insightQuery,
} from '@quorvane/operating-contracts'
import { timezoneOf } from '../account/clock.ts'
import type { Services } from '../context.ts'
import { workspacesWith } from '../integrations/connection.ts'
import { lookOften } from '../look-often.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { DAILY, isOfAnother, latestSnapshots, saveSnapshot } from './insight-snapshot.ts'
import { pinnedMetrics } from './latest-readings.ts'
import { isReadAlike } from './like-with-like.ts'
import { type MetricSource, metricSource, readMetrics } from './metric-source.ts'
import type { InsightSnapshot } from './records.ts'

/** A source that failed replaces no earlier measurement: that one says more. */
export async function measure(
  services: Services,
  workspaceId: string,
  query: InsightQuery,
  tags?: string[],
): Promise<InsightSnapshot> {
  const { store } = services
  const { captured, unread } = await readMetrics(services, workspaceId, query)
  const { readings } = captured.result
  const isReplacing = latestSnapshots(store, workspaceId, 1).length > 0
  const isEmpty = readings.every(({ status }) => status === 'unavailable')
  if (!readings.length || (isReplacing && (unread || isEmpty)))
    throw new Refusal(
      'BAD_REQUEST',
      unread?.why ??
        readings.find(({ note }) => note)?.note ??
        'The source has no reading of these metrics that can be used.',
    )
  return store.write(touch => saveSnapshot(store, touch, workspaceId, captured, tags))
}

export const catchUpInsights = inWorkspace.mutation(({ ctx }) => catchUpOnce(ctx, ctx.workspace.id))

/** By the clock as well: home shows these numbers, and nobody may have opened Metrics. */
export const keepMeasured = (services: Services) =>
  lookOften({ everySeconds: 900, name: 'metrics' }, async isStopped => {
    for (const id of workspacesWith(services.store, 'company-mcp')) {
      if (isStopped()) return
      await catchUpUnasked(services, id, isStopped)
    }
  })

/** Metrics says why it failed. */
export const catchUpUnasked = (services: Services, workspaceId: string, isStopped = () => false) =>
  catchUpOnce(services, workspaceId).catch(cause => {
    if (!(cause instanceof Refusal) && !isStopped()) console.error('[metrics]', cause)
  })

/** As many as a founder can capture. */
const MOST_AT_ONCE = 32

const unlessRefused = (cause: unknown) => {
  if (!(cause instanceof Refusal)) throw cause
}

const catchingUp = new WeakMap<Store, Map<string, Promise<void>>>()

/** Whoever asks while the source is being read waits for the same answer. */
function catchUpOnce(services: Services, id: string): Promise<void> {
  const underWay = catchingUp.get(services.store) ?? new Map<string, Promise<void>>()
  catchingUp.set(services.store, underWay)
  const known = underWay.get(id)
  if (known) return known
  const begun = catchUp(services, id).finally(() => underWay.delete(id))
  underWay.set(id, begun)
  return begun
}

/**
 * Reads as many days as the latest measurement has, up to yesterday; or the same days again when another tool server
 * stands behind the metrics since, or counts one of them otherwise.
 */
async function catchUp(services: Services, workspaceId: string): Promise<void> {
  const { store } = services
  const [latest] = latestSnapshots(store, workspaceId, 1)
  const source = metricSource(store, workspaceId)
  if (!latest || !source) return
  const { period: before, metricIds, splits, comparison } = latest.query
  const days = insightDayCount(insightPeriodDates(before))
  const completed = completedDays(days, store.now(), timezoneOf(store, workspaceId))
  const hasNewDays = Date.parse(before.end) < Date.parse(completed.end)
  const isReplaced = isOfAnother(latest.source, source.system)
  if (!hasNewDays && !isReplaced && !isRedefined(latest, source)) return
  const period = hasNewDays ? completed : before
  const wanted = isReplaced ? source.metrics.map(metric => metric.id) : metricIds
  // Home shows the pinned ones, also when the latest measurement was of another group.
  const offered = [...new Set([...pinnedMetrics(store, workspaceId), ...wanted])]
    .filter(id => source.metrics.some(metric => metric.id === id))
    .slice(0, MOST_AT_ONCE)
  if (!offered.length) return
  const caughtUp = measure(
    services,
    workspaceId,
    insightQuery.parse({
      metricIds: offered,
      period,
      splits,
      comparison: { mode: comparison.mode === 'custom' ? 'previous_period' : comparison.mode },
    }),
    [DAILY],
  )
  // Agents may have put nothing on record since; that is no failure of a source.
  await (source.system ? caughtUp : caughtUp.catch(unlessRefused))
}

const isRedefined = ({ definitions }: InsightSnapshot, { metrics }: MetricSource) =>
  definitions.some(known => metrics.some(now => now.id === known.id && !isReadAlike(known, now)))
