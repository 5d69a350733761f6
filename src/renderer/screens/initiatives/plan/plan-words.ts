import type { PayloadOf } from '@quorvane/operating-contracts'
import type { DecisionWords } from '../../../components/DecisionFooter.tsx'
import type { DecisionMark } from '../../../data/decisions.data.ts'

export type PlanProposal = PayloadOf<'approve_initiative_plan'>

/** One of the texts that are approved together. */
export interface PlanText {
  id: string
  title: string
  role: 'canonical' | 'subplan'
  lane: string | null
  content: string
  contentHash: string
  /** Names the brief that it was written for. */
  briefStamp: string
}

/** Tasks stand under the plan like the sub-plans. */
export const plansOf = ({ plans, trees, briefStamp }: PlanProposal): PlanText[] => [
  ...plans.map(plan => ({ ...plan, id: plan.artifactId })),
  ...trees.map(
    ({ rootId, title, content }, index): PlanText => ({
      id: rootId,
      title,
      role: 'subplan',
      lane: trees.length > 1 ? `tasks ${index + 1}` : 'tasks',
      content,
      contentHash: '',
      briefStamp,
    }),
  ),
]

const capital = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

export const laneOf = ({ lane }: PlanText) => (lane ? capital(lane) : null)

/** A plan's short name; `position` counts from the bundle's first plan. */
export const planLabel = (plan: PlanText, position: number) =>
  plan.role === 'canonical' ? 'Plan' : (laneOf(plan) ?? `Sub-plan ${position}`)

export const PLAN_DECIDED: Record<DecisionMark, string> = {
  APPROVE: '✓ Plan accepted — moving to Execute',
  REVISE: '↻ Revision requested — returning to Plan',
  REJECT: '○ Plan rejected',
}

export const PLAN_WORDS: Omit<DecisionWords, 'hint' | 'askRevision'> = {
  accept: 'Accept → Execute',
  reject: 'Reject plan',
  askRejection: 'Why this plan should not proceed (optional)',
}
