// What each channel brought the company, by its own metrics, beside what was paid for ads there.
import {
  completedDays,
  insightPeriodDates,
  insightQuery,
  type MetricDefinition,
  socialPlatformName,
} from '@quorvane/operating-contracts'
import { timezoneOf } from '../account/clock.ts'
import { spendByPlatform } from '../ads/spend-by-platform.ts'
import type { Services } from '../context.ts'
import { metricSource, readMetrics } from '../insights/metric-source.ts'
import { Refusal } from '../refusal.ts'
import { keepAnswer, lastAnswer } from '../store/last-answer.ts'
import { inWorkspace } from '../trpc.ts'
import type { ChannelResults } from './records.ts'

const DAYS = 28
/** More columns nobody compares. */
const MOST = 5

export const listChannelResults = inWorkspace.query(async ({ ctx }): Promise<ChannelResults> => {
  const { store, workspace } = ctx
  const kept = lastAnswer<ChannelResults>(store, workspace.id, 'channels')
  const period = completedDays(DAYS, store.now(), timezoneOf(store, workspace.id))
  const nothing: ChannelResults = {
    state: 'none',
    period,
    note: null,
    metrics: [],
    channels: [],
    spend: null,
  }
  const metrics = (metricSource(store, workspace.id)?.metrics ?? [])
    .flatMap(metric => {
      const dimension = channelIn(metric)
      return dimension ? [{ metric, dimension }] : []
    })
    .slice(0, MOST)
  if (!metrics.length) return kept ?? nothing
  try {
    const found = await read(ctx, workspace.id, nothing, metrics)
    if (found.state === 'available') store.write(() => keepAnswer(store, workspace.id, 'channels', found))
    return found
  } catch (cause) {
    if (!(cause instanceof Refusal)) throw cause
    return kept ? { ...kept, note: cause.message } : { ...nothing, state: 'unavailable', note: cause.message }
  }
})

interface ByChannel {
  metric: MetricDefinition
  dimension: string
}

/** Sources name their dimensions themselves. */
const channelIn = ({ dimensions, format }: MetricDefinition) =>
  format === 'records' || format === 'summary'
    ? undefined
    : dimensions?.find(({ id, label }) => /channel/i.test(`${id} ${label}`))?.id

async function read(
  services: Services,
  workspaceId: string,
  results: ChannelResults,
  asked: ByChannel[],
): Promise<ChannelResults> {
  const { period } = results
  const query = insightQuery.parse({
    metricIds: asked.map(({ metric }) => metric.id),
    period,
    splits: Object.fromEntries(asked.map(({ metric, dimension }) => [metric.id, dimension])),
  })
  const { readings } = (await readMetrics(services, workspaceId, query)).captured.result
  const channels = new Map<string, ChannelResults['channels'][number]>()
  for (const { metricId, split } of readings)
    for (const { key, label, value } of split?.segments ?? []) {
      const channel = channels.get(key) ?? { key, label: label || key, values: {} }
      channels.set(key, { ...channel, values: { ...channel.values, [metricId]: value } })
    }
  const labelOf = (id: string) => asked.find(({ metric }) => metric.id === id)?.metric.label ?? id
  const notes = readings.flatMap(({ metricId, status, note }) =>
    status === 'complete'
      ? []
      : (note ?? (status === 'partial' ? `${labelOf(metricId)}: partial data.` : [])),
  )
  const note = [...new Set(notes)].join(' ') || null
  if (readings.every(({ status }) => status === 'unavailable'))
    return { ...results, state: 'unavailable', note: note ?? 'These metrics can’t be read by channel now.' }
  const rows = [...channels.values()]
  const spend = await spendByPlatform(services, workspaceId, insightPeriodDates(period))
  return {
    ...results,
    state: 'available',
    note,
    metrics: asked.map(({ metric: { id, label, format, currency, unit } }) => ({
      id,
      label,
      format,
      currency: currency ?? null,
      unit: unit ?? null,
    })),
    channels: rows,
    spend: spend && { currency: spend.currency, byChannel: byChannel(rows, spend.byPlatform) },
  }
}

/** Paid channels are also named after who runs the network, or after all networks of its kind. */
const ALSO_NAMED: Record<string, string[]> = {
  instagram: ['meta', 'social'],
  facebook: ['meta', 'social'],
  google: ['search'],
  openai: [],
}

/**
 * Each network's ads count once: with its paid channel, or with its only one where the company doesn't tell the two
 * apart.
 */
export function byChannel(channels: ChannelResults['channels'], byPlatform: Map<string, number>) {
  const spent: Record<string, number> = {}
  for (const [platform, cents] of byPlatform) {
    const names = [platform, socialPlatformName(platform), ...(platform === 'x' ? ['twitter'] : [])]
    const namedBy = (...words: string[]) =>
      channels.filter(channel => words.some(word => wordsOf(channel).has(word.toLowerCase())))
    const own = namedBy(...names)
    const alike = (ALSO_NAMED[platform] ?? ['social']).flatMap(word => namedBy(word))
    const paid = [...own, ...alike].find(isPaid)
    const channel = paid ?? own.find(one => !wordsOf(one).has('organic'))
    if (channel) spent[channel.key] = (spent[channel.key] ?? 0) + cents
  }
  return spent
}

type Named = Pick<ChannelResults['channels'][number], 'key' | 'label'>

const isPaid = (channel: Named) => ['paid', 'ads'].some(word => wordsOf(channel).has(word))

const wordsOf = ({ key, label }: Named) => new Set(`${key} ${label}`.toLowerCase().split(/[^\p{L}\p{N}]+/u))
