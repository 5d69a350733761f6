import { todayOf } from '../account/clock.ts'
import { isUnread } from '../notifications/notify.ts'
import type { Store } from '../store/store.ts'
import type { SalesLeadSummary } from './records.ts'
import { leadsOf } from './sales.ts'
import { findLead, wonStageOf } from './sales-record.ts'

type Standing = Pick<SalesLeadSummary, 'archived' | 'status' | 'stageId' | 'dueDate'>

/** Whether a lead waits for the founder today. */
export function dueIn(store: Store, workspaceId: string) {
  const won = wonStageOf(store, workspaceId)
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
 * the visit, which only the next step tells. Who writes once they are won or lost is due on no day: they stand there until
 * the founder has read it, unless it became a case.
 */
export function waitingLeads(store: Store, workspaceId: string): string[] {
  const isDue = dueIn(store, workspaceId)
  const isNews = ({ id, archived }: SalesLeadSummary) => !archived && isUnread(store, workspaceId, id)
  const leads = leadsOf(store, workspaceId)
  const answered = leads.filter(lead => lead.unansweredReply && (isDue(lead) || isNews(lead)))
  const others = leads.filter(lead => !lead.unansweredReply && isDue(lead)).length
  return [
    ...answered.slice(0, 40).map(lead => {
      const { id, title, status, dueDate } = lead
      const { nextStep } = findLead(store, workspaceId, id).lead
      const since = isDue(lead)
        ? `answered, due since ${dueDate}`
        : `${status === 'lost' ? 'lost' : 'won'}, and wrote since`
      return `[${title}](/sales/${id}): ${since}${nextStep && `; next step on record: ${nextStep}`}`
    }),
    ...(others ? [`${others} to review, write to or call; read_sales with onlyDue names them`] : []),
  ]
}
