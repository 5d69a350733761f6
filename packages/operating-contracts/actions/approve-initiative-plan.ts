import { z } from 'zod'
import { counted, defineAction, initiativeName, listOf, recordOf, wordsOf } from './action-definition.ts'

const planDocument = z.object({
  artifactId: z.string(),
  versionId: z.string(),
  title: z.string(),
  role: z.enum(['canonical', 'subplan']),
  parentArtifactId: z.string().nullable(),
  /** The line of work that a sub-plan covers. */
  lane: z.string().nullable(),
  content: z.string(),
  contentHash: z.string(),
  briefStamp: z.string(),
})

/** A top-level task with all below it, as the founder reads them. */
const taskTree = z.object({
  rootId: z.string(),
  title: z.string(),
  content: z.string(),
  /** Over the requirements of each task, so that none can change between the proposal and the approval. */
  tasksHash: z.string(),
})

const wordings = z.array(z.string()).default([])

export const approvePlanAction = defineAction({
  type: 'approve_initiative_plan',
  risk: 'Write',
  name: 'a plan',
  revisable: true,
  payload: z.object({
    initiativeTitle: z.string(),
    /** Names the brief that the plans answer. */
    briefStamp: z.string(),
    contract: z.object({
      target: z.string().min(1),
      closeCondition: z.string(),
      /** How plans before this one worded the same promises: what was set for those is still true of them. */
      formerly: z.object({ target: wordings, closeCondition: wordings }).optional(),
    }),
    plans: z
      .array(planDocument)
      .refine(
        plans => plans.filter(plan => plan.role === 'canonical').length === 1,
        'A plan has one canonical document.',
      ),
    trees: z.array(taskTree),
  }),
  title: (payload, initiativeTitle) => `Review Initiative Plan — ${initiativeName(payload, initiativeTitle)}`,
  detail(payload) {
    const plans = listOf(payload.plans)
    return [
      plans.length > 0 ? '1 canonical plan' : 'No canonical plan',
      counted(plans.filter(plan => recordOf(plan).role === 'subplan').length, 'child sub-plan'),
      counted(listOf(payload.trees).length, 'task tree'),
      wordsOf(payload.briefStamp) ?? 'unstamped',
    ].join(' · ')
  },
  effect: () => 'Approving lets the agent carry out this plan; each Build still asks you first.',
})
