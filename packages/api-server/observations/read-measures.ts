// What the source says about each measure, saved before any agent judges it.
import { isDeepStrictEqual } from 'node:util'
import {
  filterLabels,
  type InsightPeriod,
  type InsightQuery,
  type Measure,
  type MetricDefinition,
  type MetricReading,
  type ObservationConfig,
} from '@quorvane/operating-contracts'
import type { Services } from '../context.ts'
import { EVIDENCE, findSnapshot, saveSnapshot } from '../insights/insight-snapshot.ts'
import { isReadAlike, unlikeLength } from '../insights/like-with-like.ts'
import { readMetrics, type Unread } from '../insights/metric-source.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { periodOfMeasure, unlikeWindow } from './measured-period.ts'
import type { ObservationReading } from './records.ts'

interface Asked {
  workspaceId: string
  config: ObservationConfig
  measures: Measure[]
  /** Other dates than those of the measures' own windows. */
  period?: InsightPeriod
  /** What agents recorded today counts too. */
  withToday?: boolean
}

/** Measures of the same days and people are read together, and saved as one measurement. */
export async function readMeasures(services: Services, asked: Asked): Promise<ObservationReading[]> {
  const groups = new Map<string, Measure[]>()
  for (const measure of asked.measures) {
    const question = JSON.stringify(questionOf(services.store, asked, measure))
    groups.set(question, [...(groups.get(question) ?? []), measure])
  }
  const read = await Promise.all(
    [...groups].map(([question, measures]) =>
      readTogether(services, asked, JSON.parse(question) as Question, measures),
    ),
  )
  const found = new Map(read.flat().map(reading => [reading.measureId, reading]))
  return asked.measures.map(measure => found.get(measure.id)!)
}

type Question = Omit<InsightQuery, 'metricIds'>

function questionOf(store: Store, { config, period, withToday }: Asked, measure: Measure): Question {
  const { filters, baseline } = measure
  return {
    period: period ?? periodOfMeasure(store, config, measure, withToday),
    filters,
    granularity: 'day',
    comparison: { mode: baseline.kind === 'previous_period' ? 'previous_period' : 'none' },
  }
}

async function readTogether(
  services: Services,
  { workspaceId, config, period: asked }: Asked,
  question: Question,
  measures: Measure[],
): Promise<ObservationReading[]> {
  const { store } = services
  const metricIds = [...new Set(measures.flatMap(measure => measure.metricId ?? []))]
  const { period } = question
  const failed = (measure: Measure, sourceError: string) => ({ measureId: measure.id, period, sourceError })
  if (!metricIds.length) return measures.map(measure => failed(measure, 'This measure has no source yet.'))
  let snapshot: ReturnType<typeof saveSnapshot>
  let unread: Unread | null
  try {
    const read = await readMetrics(services, workspaceId, { ...question, metricIds })
    unread = read.unread
    snapshot = store.write(touch => saveSnapshot(store, touch, workspaceId, read.captured, [EVIDENCE]))
  } catch (cause) {
    if (!(cause instanceof Refusal)) console.error('[observations]', cause)
    const why = cause instanceof Refusal ? cause.message : 'The metrics source could not be read.'
    return measures.map(measure =>
      failed(measure, measure.metricId ? why : 'This measure has no source yet.'),
    )
  }
  return measures.map(measure => {
    if (!measure.metricId) return failed(measure, 'This measure has no source yet.')
    if (unread?.metricIds.includes(measure.metricId)) return failed(measure, unread.why)
    const definition = snapshot.definitions.find(one => one.id === measure.metricId)
    const read = snapshot.result.readings.find(one => one.metricId === measure.metricId)
    if (!definition || !read) return failed(measure, 'The metrics source no longer offers this metric.')
    const unlike = asked ? null : unlikeWindow(store, config, measure, { definition, period })
    const reading = unlike ? { ...read, status: 'partial' as const, note: `${read.note}. ${unlike}` } : read
    const compared = comparedWithSaved(store, workspaceId, measure, { definition, period })
    return {
      measureId: measure.id,
      definition,
      reading: compared ? { ...reading, comparison: compared } : reading,
      period,
      snapshotId: snapshot.id,
      // What a table says are its rows.
      ...(reading.value === null &&
        !reading.records && { sourceError: reading.note ?? 'There is no value for these dates.' }),
    }
  })
}

interface Now {
  definition: MetricDefinition
  period: InsightPeriod
}

function comparedWithSaved(store: Store, workspaceId: string, measure: Measure, now: Now) {
  const { baseline, metricId } = measure
  if (baseline.kind !== 'saved') return null
  const { query, definitions, result } = findSnapshot(store, workspaceId, baseline.snapshotId)
  const saved = result.readings.find(reading => reading.metricId === metricId)
  const isRedefined = definitions.some(one => one.id === metricId && !isReadAlike(one, now.definition))
  const value = typeof saved?.value === 'number' && !isRedefined ? saved.value : null
  const note = isRedefined
    ? 'This metric was defined otherwise when the measurement was saved.'
    : unlikeSaved(measure, query, saved, now)
  return {
    period: query.period,
    value,
    status: value === null ? ('unavailable' as const) : note ? ('partial' as const) : saved!.status,
    ...(note && { note }),
    generatedAt: result.generatedAt,
  }
}

function unlikeSaved(
  { filters }: Measure,
  query: InsightQuery,
  saved: MetricReading | undefined,
  { definition, period }: Now,
): string | null {
  if (!isDeepStrictEqual(query.filters, filters))
    return `The saved measurement is of ${filterLabels(query.filters).join(', ') || 'everyone'}.`
  if (saved?.knownDays !== undefined)
    return `Only ${saved.knownDays} of the days compared with are on record.`
  return unlikeLength(definition, period, query.period)
}
