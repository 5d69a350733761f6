import { randomUUID } from 'node:crypto'
import type { SalesActivity, SalesLead } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { todayOf } from '../account/clock.ts'
import { idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { rowsOf } from './sales.ts'
import { documentOf, findSalesRow, type SalesRow, writeSalesRecord } from './sales-record.ts'

const BEFORE_REPLY = ['found', 'qualified', 'contacted']

/** Looks for answers to the messages that were sent from here, of one lead or of all that are open. */
export const syncSalesReplies = inWorkspace
  .input(z.object({ recordId: idOf('sales_records').optional() }))
  .mutation(async ({ ctx, input: { recordId } }): Promise<void> => {
    const { store, workspace } = ctx
    const rows = recordId
      ? [findSalesRow(store, workspace.id, recordId)]
      : rowsOf(store, workspace.id, 'lead')
    const written = rows.flatMap(row => writtenTo(row, Boolean(recordId)) ?? [])
    // Loaded with the first look into the mailbox: no start should wait for it.
    const { readLetters } = await import('../integrations/gmail-inbox.ts')
    const letters = await readLetters(ctx, workspace.id, written)
    store.write(touch => {
      for (const [at, { id }] of written.entries()) {
        const row = findSalesRow(store, workspace.id, id)
        const lead = documentOf<SalesLead>(row)
        const known = messageIdsOf(lead)
        const replies = letters[at]!.filter(letter => !known.has(letter.messageId)).map(
          (letter): SalesActivity => ({ id: randomUUID(), kind: 'reply', ...letter }),
        )
        if (!replies.length) continue
        const isFirst = lead.status === 'active' && BEFORE_REPLY.includes(lead.stageId)
        writeSalesRecord(store, touch, row, {
          ...lead,
          activities: [...lead.activities, ...replies],
          ...(lead.status === 'active' && { dueDate: todayOf(store, workspace.id) }),
          ...(isFirst && { stageId: 'replied', stageSince: store.now().toISOString() }),
        })
      }
    })
  })

const messageIdsOf = ({ activities }: SalesLead) =>
  new Set(activities.flatMap(({ messageId }) => (typeof messageId === 'string' ? messageId : [])))

/** Null for a lead that was never written to from here, or that is closed and wasn't asked for by itself. */
function writtenTo(row: SalesRow, isAskedFor: boolean) {
  if (row.kind !== 'lead') return null
  const lead = documentOf<SalesLead>(row)
  const first = lead.activities.find(({ kind, messageId }) => kind === 'sent' && messageId)
  if (!first || !lead.email) return null
  if (!isAskedFor && (lead.archived || lead.status !== 'active')) return null
  return { id: row.id, address: lead.email, since: first.at, known: messageIdsOf(lead) }
}
