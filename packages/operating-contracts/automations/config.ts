// The saved definition of an automation. Fields that this version doesn't know are kept: other editors write them.
import { z } from 'zod'

export const BRIEF_WEEKDAYS = [
  'sunday',
  'monday',
  'tuesday',
  'wednesday',
  'thursday',
  'friday',
  'saturday',
] as const
export type BriefWeekday = (typeof BRIEF_WEEKDAYS)[number]

const time = z.string().regex(/^([01]\d|2[0-3]):[0-5]\d$/, 'Times are written as 07:30.')

/** At most one time in the morning and one in the evening, at the same minute: one cron says both. */
const briefTimes = z
  .array(time)
  .min(1)
  .max(2)
  .refine(
    ([first = '', second]) =>
      !second || (first < '12:00' && second >= '12:00' && minutes(first) === minutes(second)),
    'A brief comes once in the morning and once in the evening, at the same minute.',
  )
const minutes = (of: string) => of.slice(3)

const briefSchedule = z.discriminatedUnion('cadence', [
  z.looseObject({
    version: z.literal(1),
    cadence: z.literal('daily'),
    times: briefTimes,
    email: z.boolean(),
  }),
  z.looseObject({
    version: z.literal(1),
    cadence: z.literal('weekly'),
    day: z.enum(BRIEF_WEEKDAYS),
    time,
    email: z.boolean(),
  }),
])
export type BriefSchedule = z.infer<typeof briefSchedule>

const common = {
  version: z.literal(2),
  name: z.string().trim().min(1, 'Give this agent a name.').max(120),
  engine: z.enum(['claude', 'codex', 'deepseek']),
  model: z.string().min(1).max(100),
  guidance: z.string().trim().min(1, 'Write what this agent should do.').max(12_000),
  salesRecordId: z.string().optional(),
  metrics: z.looseObject({ metricIds: z.array(z.string()).min(1, 'Choose at least one metric.') }).optional(),
}

export const automationConfig = z.discriminatedUnion('kind', [
  z.looseObject({
    ...common,
    kind: z.literal('scheduled'),
    cronExpression: z.string().trim().max(200),
    brief: briefSchedule.optional(),
    /** Its presence marks the library agent. */
    library: z.unknown().optional(),
  }),
  z.looseObject({
    ...common,
    kind: z.literal('reactive'),
    eventSource: z
      .string()
      .trim()
      .min(1, 'Name the event source.')
      .max(200, 'Keep the source name to 200 characters.'),
    eventTypes: z
      .array(z.string().trim().min(1).max(200))
      .min(1, 'Name at least one event type.')
      .max(100)
      .transform(types => [...new Set(types)]),
    connectionId: z.string().optional(),
    support: z
      .looseObject({
        version: z.literal(1),
        bugBuilds: z.looseObject({ dailyLimit: z.int().min(1).max(5) }).optional(),
      })
      .optional(),
  }),
])
export type AutomationConfig = z.infer<typeof automationConfig>

/** The agents that every workspace has from the first day; none for the founder's own. */
export function builtInOf(config: AutomationConfig): 'library' | 'support' | 'brief' | null {
  if (config.kind === 'reactive') return config.support ? 'support' : null
  if (config.library !== undefined) return 'library'
  return config.brief ? 'brief' : null
}
