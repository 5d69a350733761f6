// With whom something goes on by now. X takes money for each look, so the clock asks it only where they are written to: of the
// others, whoever opens Sales is told.
import type { SalesLead } from '@quorvane/operating-contracts'
import { todayOf } from '../account/clock.ts'
import { STILL_HEARD_MS } from '../inbox/read-networks.ts'
import { fromNow } from '../store/from-now.ts'
import type { Store } from '../store/store.ts'
import { hearsCustomers } from './keep-said.ts'
import { sentToLeads, talksWith } from './lead-talks.ts'
import { rowsOf } from './sales.ts'
import { documentOf, isPursued, lastSaid } from './sales-record.ts'

/** For a month after the last word, and from the day on to which they were put off. */
export function freshLeads(store: Store, workspaceId: string): string[] {
  const lately = fromNow(store, -STILL_HEARD_MS)
  const today = todayOf(store, workspaceId)
  const hearsLost = !hearsCustomers(store, workspaceId)
  return rowsOf(store, workspaceId, 'lead').flatMap(row => {
    const lead = documentOf<SalesLead>(row)
    const { dueDate } = lead
    const isFresh =
      (lastSaid(lead)?.at ?? '') > lately || (dueDate !== null && dueDate > lately && dueDate <= today)
    return isFresh && !lead.archived && (hearsLost || isPursued(lead)) ? row.id : []
  })
}

/** On which they were written to, or wrote. */
export function accountsOfFreshLeads(store: Store, workspaceId: string): string[] {
  const ids = freshLeads(store, workspaceId)
  return [
    ...sentToLeads(store, workspaceId).flatMap(one => (ids.includes(one.leadId) ? one.accountId : [])),
    ...talksWith(store, ids).map(row => row.account_id),
  ]
}
