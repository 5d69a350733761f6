import type { SalesAudience, SalesLead } from '@quorvane/operating-contracts'
import { timezoneOf } from '../account/clock.ts'
import { automationOf, configOf } from '../automations/automation.ts'
import type { ConversationRow } from '../conversations/conversation.ts'
import type { Store } from '../store/store.ts'
import { byClock } from '../text.ts'
import type { Given, GivenSource } from '../turns/given/given-source.ts'
import { readableRecord } from './said-in-cases.ts'
import { audiencesOf, leadsOf } from './sales.ts'
import { documentOf, namesIn, pipelineOf, type SalesRow } from './sales-record.ts'

/** The record that the talk is about, or that the founder attached to its automation. */
function subjectOf(store: Store, conversation: ConversationRow) {
  const automation = automationOf(store, conversation)
  return automation ? configOf(automation).salesRecordId : conversation.subject_id
}

/** By it the receipt of a turn says which words of a record it was given. */
export const salesRef = (id: string, { revision }: { revision: number }) => `sales:${id}@${revision}`

export const salesContext: GivenSource = (store, conversation) => {
  const { workspace_id } = conversation
  const recordId = subjectOf(store, conversation)
  const row =
    recordId &&
    store.get<SalesRow>(
      'SELECT * FROM sales_records WHERE id = ? AND workspace_id = ?',
      recordId,
      workspace_id,
    )
  if (!row) return null
  if (row.kind === 'pipeline') return allAudiences(store, workspace_id)
  const document = documentOf<SalesAudience | SalesLead>(row)
  const leads = row.kind === 'audience' ? leadsOf(store, workspace_id) : []
  const pipeline = pipelineOf(store, workspace_id).document
  const known = leads
    .filter(lead => lead.audienceId === row.id)
    .map(lead => {
      const { id, title, company, contactName, email } = lead
      // What the founder judged no fit isn't looked for again.
      const { lostReason } = namesIn(pipeline, lead)
      return `- ${JSON.stringify({ recordId: id, title, company, contactName, email, lostReason })}`
    })
  return {
    text: [
      `# Sales context: the ${row.kind} “${document.title}” (${row.id})\n${JSON.stringify(byClock(readableRecord(store, row), timezoneOf(store, workspace_id)))}`,
      known.length > 0 && `Its leads on record already:\n${known.join('\n')}`,
      // Who is found may have another address, and a name that is written otherwise.
      known.length < leads.length &&
        'Leads of other audiences, or of none, are on record too: before you save a new one, look with read_sales for a word of its name.',
    ]
      .filter(Boolean)
      .join('\n\n'),
    sources: [
      {
        kind: 'sales_record',
        ref: salesRef(row.id, document),
        includedWhy: document.title,
        state: 'current',
      },
    ],
  }
}

function allAudiences(store: Store, workspaceId: string): Given {
  const audiences = audiencesOf(store, workspaceId)
  const told = audiences.map(
    ({ id, title, category, subcategory, brief, offer, notes, status }) =>
      `- ${JSON.stringify({ recordId: id, title, category, subcategory, status, brief, offer, notes })}`,
  )
  return {
    text: `# Sales context: all audiences\n${told.join('\n') || 'None is on record yet.'}`,
    sources: audiences.map(audience => ({
      kind: 'sales_record',
      ref: salesRef(audience.id, audience),
      includedWhy: audience.title,
      state: 'current',
    })),
  }
}
