import type { DecisionWords } from '../../../components/DecisionFooter.tsx'
import type { PlanBundle, PlanEntry } from '../../../data/decision-queue.model.ts'
import type { DecisionMark } from '../../../data/decisions.data.ts'
import { recordOf, textOf } from '../../../data/loose.ts'

const capital = (text: string) => text.charAt(0).toUpperCase() + text.slice(1)

export const laneOf = ({ lane }: PlanEntry) => (lane ? capital(lane) : null)

/** A plan's short name; `position` counts from the bundle's first plan. */
export const planLabel = (plan: PlanEntry, position: number) =>
  plan.role === 'canonical' ? 'Plan' : (laneOf(plan) ?? `Sub-plan ${position}`)

export const subplansOf = ({ plans }: PlanBundle) => plans.filter(plan => plan.role === 'subplan')

export const contractOf = ({ contract }: PlanBundle) => {
  const { target, closeCondition } = recordOf(contract)
  return { target: textOf(target) ?? '', closeCondition: textOf(closeCondition) ?? '' }
}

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
