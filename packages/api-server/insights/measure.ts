// New measurements for the Metrics page: when the founder asks, and once for each day that has passed.
import {
  completedDays,
  type InsightPeriod,
  type InsightQuery,
  insightDayCount,
  insightPeriodDates,
  insightQuery,
} from '@quorvane/operating-contracts'
import { timezoneOf } from '../account/clock.ts'
import type { Services } from '../context.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { isWholeSince, shareWithDaily } from './daily-numbers.ts'
import { DAILY, latestSnapshot, saveSnapshot } from './insight-snapshot.ts'
import { pinnedMetrics } from './latest-readings.ts'
import { isReadAlike } from './like-with-like.ts'
import { type MetricSource, metricSource, readMetrics } from './metric-source.ts'
import { isRecordedSince } from './recorded-readings.ts'
import type { InsightSnapshot } from './records.ts'

/** A source that failed replaces no earlier measurement: that one says more. */
export async function measure(
  services: Services,
  workspaceId: string,
  query: InsightQuery,
  tags?: string[],
): Promise<InsightSnapshot> {
  const { store } = services
  const { captured, unread } = await readMetrics(services, workspaceId, query, true)
  const { readings } = captured.result
  const isReplacing = latestSnapshot(store, workspaceId) !== null
  const isEmpty = readings.every(({ status }) => status === 'unavailable')
  if (!readings.length || (isReplacing && (unread || isEmpty)))
    throw new Refusal(
      'BAD_REQUEST',
      unread?.why ??
        readings.find(({ note }) => note)?.note ??
        'The source has no reading of these metrics that can be used.',
    )
  return store.write(touch => {
    if (!unread) shareWithDaily(store, workspaceId, captured)
    return saveSnapshot(store, touch, workspaceId, captured, tags)
  })
}

export const catchUpInsights = inWorkspace.mutation(({ ctx }) => catchUpInsightsOnce(ctx, ctx.workspace.id))

/** As many as a founder can capture. */
export const MOST_AT_ONCE = 32

const unlessRefused = (cause: unknown) => {
  if (!(cause instanceof Refusal)) throw cause
}

const catchingUp = new WeakMap<Store, Map<string, Promise<void>>>()

/** Whoever asks while the source is being read waits for the same answer. */
export function catchUpInsightsOnce(services: Services, id: string): Promise<void> {
  const underWay = catchingUp.get(services.store) ?? new Map<string, Promise<void>>()
  catchingUp.set(services.store, underWay)
  const known = underWay.get(id)
  if (known) return known
  const begun = catchUp(services, id).finally(() => underWay.delete(id))
  underWay.set(id, begun)
  return begun
}

/**
 * Goes on with what the founder looked at last: as many days, up to yesterday, or the same ones while they aren't over; and
 * the same days again when a tool server came since or another stands in its place, counts one of them otherwise, or has
 * whole what it had in part.
 */
async function catchUp(services: Services, workspaceId: string): Promise<void> {
  const { store } = services
  const latest = latestSnapshot(store, workspaceId)
  const source = metricSource(store, workspaceId)
  if (!latest || !source) return
  const { metricIds, splits } = latest.query
  const { period, comparison, knownUntil, hasNewDays } = wayOn(store, workspaceId, latest)
  const isAnother = source.system !== null && source.system !== latest.source.system
  const isChanged = isAnother || isRedefined(latest, source)
  if (!hasNewDays && !isChanged && !isWholeNow(store, workspaceId, latest, knownUntil)) return
  const read = (metricIds: string[]) =>
    measure(
      services,
      workspaceId,
      insightQuery.parse({
        metricIds,
        period,
        splits,
        comparison,
      }),
      [DAILY],
    )
  const offered = source.metrics.map(metric => metric.id)
  const first = (ids: string[]) => [...new Set(ids)].filter(id => offered.includes(id)).slice(0, MOST_AT_ONCE)
  const chosen = first([...pinnedMetrics(store, workspaceId), ...metricIds])
  const all = first([...chosen, ...offered])
  // Beside the founder's own stand the others, as far as the source can read them all.
  const caughtUp = read(all).catch(cause => {
    if (!(cause instanceof Refusal) || !chosen.length || chosen.length === all.length) throw cause
    return read(chosen)
  })
  // Agents may have put nothing on record since; that is no failure of a source.
  await (source.system ? caughtUp : caughtUp.catch(unlessRefused))
}

/** The days that follow those of a measurement, or the same ones while they aren't over. */
export function wayOn(store: Store, workspaceId: string, { capturedAt, query }: InsightSnapshot) {
  const { period: before, comparison } = query
  const timezone = timezoneOf(store, workspaceId)
  const days = insightDayCount(insightPeriodDates(before))
  const completed = completedDays(days, store.now(), timezone)
  const endOf = ({ end }: InsightPeriod) => Date.parse(end)
  const isOver = endOf(before) <= endOf(completed)
  // Of a month that wasn't over, the days up to then are known.
  const knownUntil = Math.min(endOf(before), endOf(completedDays(1, new Date(capturedAt), timezone)))
  const hasNewDays = knownUntil < endOf(completed)
  return {
    period: hasNewDays && isOver ? completed : before,
    comparison: { mode: comparison.mode === 'custom' ? ('previous_period' as const) : comparison.mode },
    knownUntil,
    hasNewDays,
  }
}

const isRedefined = ({ definitions }: InsightSnapshot, { metrics }: MetricSource) =>
  definitions.some(known => metrics.some(now => now.id === known.id && !isReadAlike(known, now)))

/** Whether there is more now of what was missing in it of the days that are over. */
function isWholeNow(
  store: Store,
  workspaceId: string,
  { capturedAt, query, result }: InsightSnapshot,
  knownUntil: number,
) {
  const missing = result.readings.filter(({ status }) => status !== 'complete').map(one => one.metricId)
  const known = { ...query.period, end: new Date(knownUntil).toISOString() }
  return (
    isWholeSince(store, workspaceId, missing, capturedAt) ||
    isRecordedSince(store, missing, known, capturedAt)
  )
}
