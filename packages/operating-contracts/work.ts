// The content of an opportunity, a task or a conversation's goal, and the words it is described in.
import { z } from 'zod'

export const WORK_STATUSES = [
  'backlog',
  'ready',
  'in_progress',
  'blocked',
  'in_review',
  'done',
  'cancelled',
] as const
export const WORK_PRIORITIES = ['urgent', 'high', 'normal', 'low'] as const
export const WORK_CAPABILITIES = [
  'product',
  'design',
  'build',
  'video',
  'growth',
  'sales',
  'operations',
  'other',
] as const
export const WORK_HORIZONS = ['now', 'next', 'later', 'unscheduled'] as const
export const GOAL_STATES = ['planned', 'in_progress', 'blocked', 'done', 'deferred', 'observing'] as const

export type GoalState = (typeof GOAL_STATES)[number]

const GOAL_WORK_STATUS: Record<GoalState, (typeof WORK_STATUSES)[number]> = {
  planned: 'backlog',
  in_progress: 'in_progress',
  blocked: 'blocked',
  done: 'done',
  deferred: 'backlog',
  observing: 'in_review',
}
/** Where a goal stands on the product board. */
export const goalWorkStatus = (state: GoalState) => GOAL_WORK_STATUS[state]

/** Says whose ids these are, so that tests can try them with those of others. */
const item = z.string().meta({ record: ['work_items.id'] })
const markdown = z.string().max(200_000)

/** What the founder approves of a task; the rest of its record only tells how far it is. */
export const workRequirements = z.object({
  title: z.string().max(160),
  description: markdown,
  outcome: markdown,
  acceptanceCriteria: markdown,
  dependencyIds: z.array(item).max(200),
  priority: z.enum(WORK_PRIORITIES),
  capability: z.enum(WORK_CAPABILITIES),
  horizon: z.enum(WORK_HORIZONS),
  owner: z.string().max(160),
  executor: z.enum(['build', 'initiative', 'founder']).optional(),
  parentId: item.nullable(),
})
export type WorkRequirements = z.infer<typeof workRequirements>

/** Fields that this version doesn't know are kept. */
export const workDocument = z.looseObject({
  version: z.literal(1),
  revision: z.int().min(0),
  kind: z.enum(['opportunity', 'task']),
  ...workRequirements.shape,
  status: z.enum(WORK_STATUSES),
  missionId: z
    .string()
    .meta({ record: ['conversations.id'] })
    .nullable(),
  evidence: z
    .array(
      z.looseObject({
        kind: z.enum(['url', 'artifact', 'session', 'case']),
        label: z.string(),
        ref: z
          .string()
          .describe(
            'An https address, or the id of a document, conversation or case here. A design or a file of the code is none of these: name it in the completionSummary.',
          ),
      }),
    )
    .max(200),
  completionSummary: markdown,
  /** Where the delivery departed from the approved text without changing its scope. */
  deviationNote: markdown.optional(),
  archived: z.boolean(),
  goal: z
    .looseObject({
      state: z.enum(GOAL_STATES),
      nextStep: z.string(),
      proposedBy: z.string().optional(),
      kept: z.boolean().optional(),
    })
    .optional(),
})
export type WorkDocument = z.infer<typeof workDocument>

export const emptyWorkDocument = (kind: WorkDocument['kind'] = 'task', title = ''): WorkDocument => ({
  version: 1,
  revision: 0,
  kind,
  title,
  description: '',
  outcome: '',
  acceptanceCriteria: '',
  status: 'backlog',
  priority: 'normal',
  capability: 'product',
  owner: '',
  horizon: 'unscheduled',
  parentId: null,
  missionId: null,
  dependencyIds: [],
  evidence: [],
  completionSummary: '',
  archived: false,
})
