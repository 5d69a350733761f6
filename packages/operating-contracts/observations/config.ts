// An observation follows one question through a few measures. It is saved as a scheduled automation that carries this
// block; fields that this version doesn't know are kept.
import { z } from 'zod'
import { automationConfig } from '../automations/config.ts'
import { isTimezone } from '../days.ts'
import { insightFilters, metricId } from '../insights/metrics.ts'

const days = (most: number) => z.int().min(1, 'At least one day.').max(most, `At most ${most} days.`)
const day = z.iso.date().meta({ examples: ['2026-01-31'] })

const observationCadence = z.looseObject({
  everyDays: days(365),
  /** Whether the agent may change the interval, with a reason. */
  mode: z.enum(['adaptive', 'manual']),
})

export const MEASURE_ROLES = ['outcome', 'supporting', 'guardrail'] as const

export const measureCriterion = z.discriminatedUnion('kind', [
  z.looseObject({ kind: z.literal('none') }),
  z.looseObject({
    kind: z.literal('threshold'),
    /** The metric's value, or the number of answers behind it. */
    of: z.enum(['value', 'denominator']),
    comparator: z.enum(['at_least', 'at_most']),
    /** Currency amounts in whole units. */
    value: z.number(),
  }),
])

export const measure = z.looseObject({
  id: z.uuid().meta({ record: [], examples: ['0f4b1c52-7a55-4c1e-9d3e-0a3f6f1f7a10'] }),
  label: z.string().trim().min(1, 'Give each measure a name.').max(160),
  purpose: z.string().max(4000),
  role: z.enum(MEASURE_ROLES),
  status: z.enum(['active', 'paused', 'ended']),
  /** None while the measure has no source. */
  metricId: metricId.nullable(),
  definitionVersion: z.union([z.string(), z.number()]).nullable(),
  filters: insightFilters,
  window: z.discriminatedUnion('kind', [
    z.looseObject({ kind: z.literal('rolling'), days: days(366) }),
    z.looseObject({ kind: z.literal('since_start') }),
  ]),
  baseline: z.discriminatedUnion('kind', [
    z.looseObject({ kind: z.literal('none') }),
    z.looseObject({ kind: z.literal('previous_period') }),
    z.looseObject({
      kind: z.literal('saved'),
      snapshotId: z
        .string()
        .min(1, 'Name the saved measurement.')
        .meta({ record: ['artifacts.id'] }),
    }),
  ]),
  criterion: measureCriterion,
  /** Of the linked initiative's contract. */
  signalId: metricId.nullable(),
  maturityNote: z.string().max(4000),
  /** None follows the observation's. */
  cadence: observationCadence.nullable(),
})
export type Measure = z.infer<typeof measure>

export const OBSERVATION_STATUSES = ['planned', 'active', 'paused', 'ended'] as const

const observationSettings = z.looseObject({
  revision: z.int().min(0),
  status: z.enum(OBSERVATION_STATUSES),
  missionId: z
    .string()
    .meta({ record: ['conversations.id'] })
    .nullable(),
  startedAt: z.iso.datetime({ offset: true }).nullable(),
  checkTime: z
    .string()
    .regex(/^([01]\d|2[0-3]):[0-5]\d$/, 'Times are written as 07:30.')
    .meta({ examples: ['09:00'] }),
  cadence: observationCadence,
  notifications: z.enum(['important', 'every_check', 'none']),
  successCriteria: z.string().max(12_000),
  decideBy: day.nullable(),
  measures: z
    .array(measure)
    .max(50)
    .refine(all => new Set(all.map(one => one.id)).size === all.length, 'Two measures have the same id.'),
  closingNote: z.string().max(12_000).nullable(),
  /** What the signals of the initiative's contract said when these settings were saved; the server notes it. */
  promises: z.record(z.string(), z.string()).optional(),
})
export type ObservationSettings = z.infer<typeof observationSettings>

const [scheduled] = automationConfig.options

const { salesRecordId: _, metrics: __, brief: ___, library: ____, ...ofSchedule } = scheduled.shape

export const observationConfig = z.looseObject({
  ...ofSchedule,
  timezone: z
    .string()
    .refine(isTimezone, 'This time zone is not known.')
    .meta({ examples: ['UTC'] }),
  observation: observationSettings,
})
export type ObservationConfig = z.infer<typeof observationConfig>

/** Every day at the check time; which measures are then read is up to their cadence. */
export function cronOfChecks(checkTime: string): string {
  const [hour, minute] = checkTime.split(':').map(Number)
  return `${minute} ${hour} * * *`
}
