// What a metric is and what was read of it. Fields that a source adds are kept.
import { z } from 'zod'
import { fromSmallest, type SmallestUnits, type WholeUnits } from '../money.ts'
import { COMPARISON_MODES, insightPeriod } from './periods.ts'

/** Sources name their metrics themselves, so it is no record's id. */
export const metricId = z.string().min(1).max(200).meta({ record: [] })
const dimensionId = metricId

export const METRIC_FORMATS = ['count', 'currency', 'percentage', 'duration', 'summary', 'records'] as const

/** Another word would make every screen fail that writes the amount, so it counts as none. */
const currency = z
  .string()
  .regex(/^[A-Za-z]{3}$/)
  .optional()
  .catch(undefined)

export const metricDefinition = z.looseObject({
  id: metricId,
  label: z.string().trim().min(1).max(200),
  group: z.string().max(200),
  description: z.string().max(4000),
  version: z.union([z.string(), z.number()]),
  /** One of `METRIC_FORMATS`; another word is a plain number. */
  format: z.string().max(40),
  /** Amounts of such a metric are in this currency's smallest unit. */
  currency,
  unit: z.string().max(40).optional(),
  goodDirection: z.enum(['up', 'down', 'neutral']),
  /** "snapshot" is a measurement at one point in time; anything else a total or a rate of the period. */
  aggregation: z.string().max(40),
  dimensions: z.array(z.looseObject({ id: dimensionId, label: z.string() })).optional(),
  columns: z
    .array(
      z.looseObject({
        key: z.string(),
        label: z.string(),
        type: z.string().optional(),
        format: z.string().optional(),
        currency,
        unit: z.string().optional(),
        sortable: z.boolean().optional(),
      }),
    )
    .optional(),
  defaultSort: z.looseObject({ column: z.string(), direction: z.enum(['asc', 'desc']) }).optional(),
})
export type MetricDefinition = z.infer<typeof metricDefinition>

/** As people write it; sources count amounts of money in the currency's smallest unit. */
export const inWholeUnits = (
  { format, currency }: { format: string; currency?: string | null },
  value: SmallestUnits,
): WholeUnits => (format === 'currency' && currency ? fromSmallest(value, currency) : Number(value))

const coverage = z.enum(['complete', 'partial', 'unavailable'])
const amount = z.number().nullable()

const point = z.looseObject({
  start: z.string(),
  end: z.string(),
  value: amount,
  complete: z.boolean(),
  /** When it was counted; only where its day wasn't over then. */
  countedAt: z.string().optional(),
})
export type MetricPoint = z.infer<typeof point>

const cell = z.union([z.string(), z.number(), z.boolean(), z.null()])

export const metricReading = z.looseObject({
  metricId,
  value: z.union([z.number(), z.string(), z.null()]),
  status: coverage,
  asOf: z.string().optional(),
  note: z.string().optional(),
  numerator: amount.optional(),
  denominator: amount.optional(),
  /** On how many days of the period the value stands; only where others are unknown. */
  knownDays: z.int().optional(),
  /** One point a day; may be empty. */
  series: z.array(point).default([]),
  split: z
    .looseObject({
      dimension: z.string(),
      segments: z.array(
        z.looseObject({ key: z.string(), label: z.string(), value: amount, series: z.array(point) }),
      ),
    })
    .optional(),
  records: z.looseObject({ rows: z.array(z.array(cell)), nextCursor: z.string().nullable() }).optional(),
  comparison: z
    .looseObject({
      period: insightPeriod,
      value: amount,
      status: coverage,
      note: z.string().optional(),
      generatedAt: z.string().optional(),
    })
    .optional(),
})
export type MetricReading = z.infer<typeof metricReading>

export const insightFilters = z.record(
  z.string().max(100),
  z.union([z.string().max(500), z.number(), z.boolean()]),
)

/** Whom a measurement is about, as "plan: paid"; nothing when it is about everyone. */
export const filterLabels = (filters: z.infer<typeof insightFilters>) =>
  Object.entries(filters).map(([key, value]) => `${key}: ${value}`)

export const insightQuery = z.object({
  metricIds: z
    .array(metricId)
    .min(1, 'Choose at least one metric.')
    .max(32, 'At most 32 metrics can be read at once.')
    .transform(ids => [...new Set(ids)]),
  period: insightPeriod,
  filters: insightFilters.default({}),
  granularity: z.literal('day').default('day'),
  /** Metric id to dimension id. */
  splits: z.record(z.string(), z.string()).optional(),
  comparison: z
    .object({ mode: z.enum(COMPARISON_MODES), period: insightPeriod.optional() })
    .default({ mode: 'none' }),
})
export type InsightQuery = z.infer<typeof insightQuery>
