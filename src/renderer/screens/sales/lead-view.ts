import type { Lead, Pipeline } from './sales-view.ts'

/** What every view of the leads is given. */

export interface LeadViewProps {
  leads: readonly Lead[]
  pipeline: Pipeline
  today: string
  /** The lead in the drawer. */
  openId: string | null
  /** With the ids in the order shown, for the drawer to step through. */
  onOpen(leadId: string, order: string[]): void
}
