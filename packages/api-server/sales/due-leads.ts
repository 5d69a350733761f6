import { todayOf } from '../account/clock.ts'
import type { Store } from '../store/store.ts'
import type { SalesLeadSummary } from './records.ts'
import { leadsOf } from './sales.ts'
import { findLead, pipelineOf } from './sales-record.ts'

type Standing = Pick<SalesLeadSummary, 'archived' | 'status' | 'stageId' | 'dueDate'>

/** Whether a lead waits for the founder today. */
export function dueIn(store: Store, workspaceId: string) {
  const won = pipelineOf(store, workspaceId).document.stages.at(-1)!.id
  const today = todayOf(store, workspaceId)
  return ({ archived, status, stageId, dueDate }: Standing) =>
    !archived && status === 'active' && stageId !== won && dueDate !== null && dueDate <= today
}

/** Whoever wasn't written to yet stands under Today on any day. */
export const isUnderToday = (store: Store, workspaceId: string, lead: Standing) =>
  dueIn(store, workspaceId)(lead) ||
  (lead.status === 'active' && !lead.archived && ['found', 'qualified'].includes(lead.stageId))

/**
 * Who answered stands there by name; of the others, how many they are. After “See you on Thursday” the day is that of
 * the visit, which only the next step tells.
 */
export function waitingLeads(store: Store, workspaceId: string): string[] {
  const due = leadsOf(store, workspaceId).filter(dueIn(store, workspaceId))
  const answered = due.filter(lead => lead.unansweredReply)
  const others = due.length - answered.length
  return [
    ...answered.slice(0, 40).map(({ id, title, dueDate }) => {
      const { nextStep } = findLead(store, workspaceId, id).lead
      return `[${title}](/sales/${id}): answered, due since ${dueDate}${nextStep && `; next step on record: ${nextStep}`}`
    }),
    ...(others ? [`${others} to review, write to or call; read_sales with onlyDue names them`] : []),
  ]
}
