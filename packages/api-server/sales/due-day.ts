// The day on which a lead next needs the founder: one that they chose, such as that of a call, or that of the next follow-up.
import { addDays, type SalesLead } from '@quorvane/operating-contracts'
import type { Store } from '../store/store.ts'
import { pipelineOf } from './sales-record.ts'

/** Earlier records keep it with the reply that came before it. That of a new lead is the founder's. */
export function chosenDay({ chosenDay, activities, dueDate }: SalesLead): string | null {
  if (chosenDay !== undefined) return chosenDay
  const last = activities.findLast(one => one.kind === 'sent' || one.dueDateBefore)
  return (last?.dueDateBefore as string | undefined) ?? dueDate
}

/** What isn't the founder's own choice: the day that they chose waits behind an earlier one. */
export function dueOn(
  lead: SalesLead,
  dueDate: string | null,
  since = dueDate,
): Pick<SalesLead, 'dueDate' | 'chosenDay'> {
  const chosen = chosenDay(lead)
  return { dueDate, chosenDay: since && chosen && chosen >= since ? chosen : null }
}

/**
 * After the last of these messages, which went out on that day. Who came back long before the chosen day, as from a season
 * to the next, doesn't wait for it.
 */
export function dueAfterMessage(
  store: Store,
  workspaceId: string,
  lead: SalesLead,
  { activities, day }: { activities: SalesLead['activities']; day: string },
) {
  const { cadenceDays } = pipelineOf(store, workspaceId).document
  // Whoever was answered in a customer's case begins with the first wait.
  const touches = activities.filter(({ kind, caseId }) => kind === 'sent' && !caseId).length || 1
  const chosen = chosenDay(lead)
  const isNear = chosen !== null && chosen <= addDays(day, Math.max(...cadenceDays))
  const stays = chosen !== null && chosen > day && (chosen === lead.dueDate || isNear)
  return dueOn(lead, stays ? chosen : addDays(day, cadenceDays[touches - 1] ?? cadenceDays.at(-1)!))
}
