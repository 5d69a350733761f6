// Whatever metrics can be read from: the company's tool server, and what agents put on record.
import type { MetricDefinition } from '@quorvane/operating-contracts'
import type { Services } from '../context.ts'
import { notFound, Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { connectedMetrics, readConnected } from './connected-metrics.ts'
import type { MetricQuestion } from './metric-question.ts'
import { nothing, readRecorded, recordedMetrics } from './recorded-metrics.ts'

export interface MetricSource {
  label: string
  /** Another one for each tool server; null while there is only what agents put on record. */
  system: string | null
  /** Only "Active" allows reads. */
  status: 'Active' | 'Failed'
  metrics: MetricDefinition[]
}

/** None while the company has no metrics. */
export function metricSource(store: Store, workspaceId: string): MetricSource | null {
  const recorded = recordedMetrics(store, workspaceId)
  const connected = connectedMetrics(store, workspaceId)
  if (!recorded.length && !connected) return null
  return {
    label: connected?.label ?? 'Recorded by your agents',
    system: connected?.connection.revision ?? null,
    status: connected?.isRefused && !recorded.length ? 'Failed' : 'Active',
    metrics: [...(connected?.metrics ?? []), ...recorded],
  }
}

/** What the company's tool server was asked for and didn't tell. */
export interface Unread {
  metricIds: string[]
  why: string
}

/**
 * What agents put on record is read also while the tool server is away; `unread` then says what is missing. With
 * `isUpToNow`, what is true at one moment is read as it stands today.
 */
export async function readMetrics(
  services: Services,
  workspaceId: string,
  question: MetricQuestion,
  isUpToNow = false,
) {
  const { store } = services
  const source = metricSource(store, workspaceId)
  if (!source) throw new Refusal('PRECONDITION_FAILED', 'There are no metrics to read yet.')
  const { records: _, ...query } = question
  const definitions = source.metrics.filter(metric => query.metricIds.includes(metric.id))
  if (!definitions.length) throw notFound('metric')
  const connected = connectedMetrics(store, workspaceId)
  const asked = definitions.map(metric => metric.id)
  const outside = asked.filter(id => connected?.metrics.some(metric => metric.id === id))
  const own = asked.filter(id => !outside.includes(id))
  let unread: Unread | null = null
  const away = (cause: unknown) => {
    if (!own.length || !(cause instanceof Refusal)) throw cause
    unread = { metricIds: outside, why: cause.message }
    return { generatedAt: store.now().toISOString(), readings: outside.map(id => nothing(id, cause.message)) }
  }
  const read = outside.length
    ? await readConnected(services, connected!, { ...question, metricIds: outside }).catch(away)
    : { generatedAt: store.now().toISOString(), readings: [] }
  const recorded = readRecorded(store, workspaceId, { ...query, metricIds: own }, isUpToNow)
  const readings = [...read.readings, ...recorded]
  const { label, system } = source
  const captured = { source: { label, system }, query, definitions, result: { ...read, readings } }
  return { captured, unread: unread as Unread | null }
}
