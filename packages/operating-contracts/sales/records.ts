// The documents of sales: one pipeline a workspace, audiences to look for, and leads. Unknown fields are kept.
import { z } from 'zod'

const text = (most: number) => z.string().max(most)
const day = z.iso.date().meta({ examples: ['2026-01-31'] })
const instant = z.iso.datetime({ offset: true })
const keyed = z.string().min(1).max(100).meta({ record: [] })
const mission = z
  .string()
  .meta({ record: ['conversations.id'] })
  .nullable()
const named = z.looseObject({ id: keyed, name: z.string().trim().min(1, 'Give everything a name.').max(80) })

/** They can be renamed, but neither moved nor removed. */
export const SYSTEM_STAGES = ['found', 'qualified', 'contacted', 'replied'] as const
export const SYSTEM_REASONS = ['not_a_fit', 'no_response'] as const

const beginsWith = (ids: readonly string[]) => (all: { id: string }[]) =>
  ids.every((id, at) => all[at]?.id === id)
const unique = (all: { id: string }[]) => new Set(all.map(one => one.id)).size === all.length

/** Beyond it the follow-up would fall on a day that no calendar has. */
const MOST_DAYS = 3660

export const salesPipeline = z.looseObject({
  /** Only leads and audiences name theirs: what merely looks like a pipeline must not be kept as one of them. */
  kind: z.undefined().optional(),
  revision: z.int().min(0),
  /** The last one is the won stage. */
  stages: z
    .array(named)
    .min(SYSTEM_STAGES.length + 1, 'A pipeline needs a stage in which deals are won.')
    .max(12)
    .refine(beginsWith(SYSTEM_STAGES), 'The first four stages stay where they are.')
    .refine(unique, 'Two stages have the same id.'),
  lostReasons: z
    .array(named)
    .max(20)
    .refine(beginsWith(SYSTEM_REASONS), 'The first two reasons stay where they are.')
    .refine(unique, 'Two reasons have the same id.'),
  /** The wait after each message of the follow-up. */
  cadenceDays: z.array(z.int().min(1).max(MOST_DAYS, 'A wait can’t be longer than ten years.')).min(1).max(5),
  fields: z.array(named.extend({ type: z.enum(['text', 'number']) })).max(8),
  goal: z.looseObject({ label: z.string().min(1).max(80), target: z.number().positive() }).nullable(),
})
export type SalesPipelineDocument = z.infer<typeof salesPipeline>

const evidence = z.looseObject({
  url: text(2000),
  label: text(300),
  observedAt: z.string(),
  excerpt: text(4000),
})

const activity = z.looseObject({
  id: keyed,
  kind: z.enum(['note', 'meeting', 'draft', 'sent', 'reply', 'stage']),
  text: text(50_000),
  subject: text(300).optional(),
  at: instant,
})
export type SalesActivity = z.infer<typeof activity>

/** Whether a draft still says what another version of it says. Messages on a social network have no subject. */
export const saysSame = (draft: SalesActivity, other: SalesActivity) =>
  draft.text === other.text && (other.subject === undefined || (draft.subject ?? '') === other.subject)

const common = {
  version: z.literal(2),
  revision: z.int().min(0),
  title: z.string().trim().min(1, 'Give this record a name.').max(200),
  archived: z.boolean(),
  missionId: mission,
  notes: text(50_000),
  evidence: z.array(evidence).max(200),
  activities: z.array(activity).max(1000),
}

/** Those on record may be none: agents and founders once wrote what they liked. */
export const emailAddress = z
  .email('Write the email address as name@example.com, or leave it empty.')
  .max(320)

export const salesLead = z.looseObject({
  ...common,
  kind: z.literal('lead'),
  audienceId: z
    .string()
    .meta({ record: ['sales_records.id'] })
    .nullable(),
  company: text(200),
  contactName: text(200),
  role: text(200),
  email: text(320),
  website: text(2000),
  source: z.looseObject({ label: text(200), url: text(2000) }),
  fit: z.number().nullable(),
  stageId: keyed,
  stageSince: instant,
  status: z.enum(['active', 'lost']),
  lostReasonId: keyed.nullable(),
  nextStep: text(1000),
  dueDate: day.nullable(),
  /** The day that the founder chose: the due date itself, or behind it what was agreed before. */
  chosenDay: day.nullish(),
  valueCents: z.int().nullable(),
  currency: z
    .string()
    .regex(/^[A-Z]{3}$/, 'Currencies are written as USD.')
    .meta({ examples: ['USD'] }),
  outcome: z.number().nullable(),
  fields: z.record(z.string(), z.union([z.string(), z.number()])),
  handles: z
    .array(z.looseObject({ platform: text(40), handle: text(200) }))
    .max(10)
    .optional(),
})
export type SalesLead = z.infer<typeof salesLead>

export const salesAudience = z.looseObject({
  ...common,
  kind: z.literal('audience'),
  /** Who qualifies, which signals count, whom to leave out. */
  brief: text(50_000),
  offer: text(4000),
  status: z.enum(['active', 'paused']),
  category: text(100),
  subcategory: text(100),
})
export type SalesAudience = z.infer<typeof salesAudience>

export const salesMove = z.discriminatedUnion('type', [
  z.object({ type: z.literal('move'), stageId: keyed }),
  z.object({ type: z.literal('lost'), lostReasonId: keyed }),
  z.object({ type: z.enum(['qualify', 'disqualify', 'reopen', 'no_response']) }),
])
export type SalesMove = z.infer<typeof salesMove>

export const emptySalesLead = (at: string, today = at.slice(0, 10)): SalesLead => ({
  version: 2,
  revision: 0,
  kind: 'lead',
  title: '',
  archived: false,
  missionId: null,
  audienceId: null,
  company: '',
  contactName: '',
  role: '',
  email: '',
  website: '',
  source: { label: 'Manual', url: '' },
  fit: null,
  notes: '',
  evidence: [],
  stageId: 'found',
  stageSince: at,
  status: 'active',
  lostReasonId: null,
  nextStep: '',
  dueDate: today,
  valueCents: null,
  currency: 'USD',
  outcome: null,
  fields: {},
  activities: [],
})

export const emptySalesAudience = (): SalesAudience => ({
  version: 2,
  revision: 0,
  kind: 'audience',
  title: '',
  archived: false,
  missionId: null,
  brief: '',
  offer: '',
  status: 'active',
  category: '',
  subcategory: '',
  notes: '',
  evidence: [],
  activities: [],
})
