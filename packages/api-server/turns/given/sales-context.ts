import type { AutomationConfig, SalesAudience, SalesLead } from '@quorvane/operating-contracts'
import { leadsOf } from '../../sales/sales.ts'
import { documentOf, type SalesRow } from '../../sales/sales-record.ts'
import type { GivenSource } from './given.ts'

/** The audience or lead that the founder attached to an automation. */
export const salesContext: GivenSource = (store, { automation_id, workspace_id }) => {
  if (!automation_id) return null
  const { config } = store.get<{ config: string }>(
    'SELECT config FROM automations WHERE id = ?',
    automation_id,
  )!
  const { salesRecordId } = JSON.parse(config) as AutomationConfig
  const row =
    salesRecordId &&
    store.get<SalesRow>(
      `SELECT * FROM sales_records WHERE id = ? AND workspace_id = ? AND kind <> 'pipeline'`,
      salesRecordId,
      workspace_id,
    )
  if (!row) return null
  const document = documentOf<SalesAudience | SalesLead>(row)
  const known =
    row.kind === 'audience' &&
    leadsOf(store, workspace_id)
      .filter(lead => lead.audienceId === row.id)
      .map(lead => `- ${lead.title}${lead.company && ` (${lead.company})`}`)
  return {
    text: [
      `# Sales context: the ${row.kind} “${document.title}” (${row.id})\n${JSON.stringify(document)}`,
      known && known.length > 0 && `Leads on record already:\n${known.join('\n')}`,
    ]
      .filter(Boolean)
      .join('\n\n'),
    sources: [
      {
        kind: 'sales_record',
        ref: `sales:${row.id}@${document.revision}`,
        includedWhy: document.title,
        state: 'current',
      },
    ],
  }
}
