import { z } from 'zod'

const ids = z.array(z.string())

const goalState = z.enum(['planned', 'in_progress', 'blocked', 'done', 'deferred', 'observing'])
export type GoalState = z.infer<typeof goalState>

/** The content of an opportunity, a task or a goal; fields that this version doesn't know are kept. */
export const workDocument = z.looseObject({
  version: z.literal(1),
  revision: z.int(),
  kind: z.enum(['opportunity', 'task']),
  title: z.string().max(160),
  description: z.string(),
  outcome: z.string(),
  acceptanceCriteria: z.string(),
  status: z.enum(['backlog', 'ready', 'in_progress', 'blocked', 'in_review', 'done', 'cancelled']),
  priority: z.enum(['urgent', 'high', 'normal', 'low']),
  capability: z.enum(['product', 'design', 'build', 'video', 'growth', 'sales', 'operations', 'other']),
  owner: z.string(),
  horizon: z.enum(['now', 'next', 'later', 'unscheduled']),
  parentId: z.string().nullable(),
  missionId: z.string().nullable(),
  dependencyIds: ids,
  evidence: z.array(
    z.looseObject({ kind: z.enum(['url', 'artifact', 'session']), label: z.string(), ref: z.string() }),
  ),
  completionSummary: z.string(),
  /** Where delivery departed from the approved text. */
  deviationNote: z.string().optional(),
  archived: z.boolean(),
  /** Makes it a goal of the conversation that it belongs to. */
  goal: z
    .looseObject({
      state: goalState,
      nextStep: z.string(),
      /** "agent" for one that an agent framed. */
      proposedBy: z.string().optional(),
      /** False until the founder keeps an agent's goal. */
      kept: z.boolean().optional(),
    })
    .optional(),
})
export type WorkDocument = z.infer<typeof workDocument>

export const EMPTY_WORK: WorkDocument = {
  version: 1,
  revision: 0,
  kind: 'task',
  title: '',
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
}
