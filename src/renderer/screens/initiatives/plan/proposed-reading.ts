// A plan that waits for the founder may be proposed anew while they read it.
import { payloadOf } from '@quorvane/operating-contracts'
import type { QueueItem } from '../../../data/decision-queue.model.ts'
import type { ProposedReading } from '../room/overlays.ts'
import { type PlanText, planLabel, plansOf } from './plan-words.ts'

export const planPage = (missionId: string, actionId: string) =>
  `/initiatives/${encodeURIComponent(missionId)}/plan/${encodeURIComponent(actionId)}`

export const readingOf = (
  missionId: string,
  actionId: string,
  plan: PlanText,
  position: number,
): ProposedReading => ({
  actionId,
  planId: plan.id,
  label: planLabel(plan, position),
  title: plan.title,
  text: plan.content,
  link: { to: planPage(missionId, actionId), label: 'Full page' },
})

/** The same text as it would be accepted now, and what has changed since it was opened. */
export function readNow(
  reading: ProposedReading,
  waiting: readonly QueueItem[],
): ProposedReading & { news: string | null } {
  const item = waiting.find(
    ({ id, replaces }) => id === reading.actionId || replaces.includes(reading.actionId),
  )
  const proposal = item && payloadOf(item.action, 'approve_initiative_plan')
  if (!proposal || !item.missionId) return { ...reading, news: null }
  const plans = plansOf(proposal)
  const position = plans.findIndex(({ id }) => id === reading.planId)
  const plan = plans[position]
  if (!plan) return { ...reading, news: 'The agent has proposed the plan anew, without this text.' }
  const now = readingOf(item.missionId, item.id, plan, position)
  if (now.text !== reading.text)
    return {
      ...now,
      news: 'The agent has changed this text and proposed the plan anew. You see the new version.',
    }
  const isNew = now.actionId !== reading.actionId
  return { ...now, news: isNew ? 'The agent has proposed the plan anew. This text is the same.' : null }
}
