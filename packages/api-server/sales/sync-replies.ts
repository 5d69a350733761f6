import { randomUUID } from 'node:crypto'
import { dayIn, type SalesActivity, type SalesLead } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { timezoneOf, todayOf } from '../account/clock.ts'
import { gmailConnections } from '../integrations/gmail-connection.ts'
import { publishingOf } from '../social/publishing.ts'
import { idOf } from '../store/record-id.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import { readTalks, type Said } from './network-replies.ts'
import { rowsOf } from './sales.ts'
import { documentOf, findSalesRow, followUpDay, type SalesRow, writeSalesRecord } from './sales-record.ts'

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
    const ids = written.map(({ id }) => id)
    keepSaid(store, workspace.id, ids, await readTalks(ctx, workspace.id, ids))
    const hasMailbox = gmailConnections(store, workspace.id).length > 0
    if (!hasMailbox && publishingOf(store, workspace.id)) return
    // Loaded with the first look into the mailbox: no start should wait for it.
    const { readLetters } = await import('../integrations/gmail/replies.ts')
    const letters = await readLetters(ctx, workspace.id, written)
    const replies = letters.map(all => all.map(letter => ({ kind: 'reply' as const, ...letter })))
    keepSaid(store, workspace.id, ids, replies)
  })

function keepSaid(store: Store, workspaceId: string, leadIds: readonly string[], found: Said[][]) {
  store.write(touch => {
    for (const [at, id] of leadIds.entries()) {
      const row = findSalesRow(store, workspaceId, id)
      const lead = documentOf<SalesLead>(row)
      const since = firstMessage(lead)?.at ?? ''
      const known = new Set(messageIdsOf(lead))
      const news = found[at]!.filter(one => !known.has(one.messageId) && one.at > since)
      if (!news.length) continue
      const isActive = lead.status === 'active'
      const isFirst = isActive && BEFORE_REPLY.includes(lead.stageId) && news.some(isReply)
      writeSalesRecord(store, touch, row, {
        ...lead,
        activities: [...lead.activities, ...news.map((one): SalesActivity => ({ id: randomUUID(), ...one }))],
        ...(isActive && { dueDate: dueAfter(store, workspaceId, lead, news) }),
        ...(isFirst && { stageId: 'replied', stageSince: store.now().toISOString() }),
      })
    }
  })
}

const isReply = ({ kind }: Said) => kind === 'reply'

/** A reply needs the founder today. What they answered in the inbox settles only what was due by then. */
function dueAfter(store: Store, workspaceId: string, { dueDate, activities }: SalesLead, news: Said[]) {
  const last = news.at(-1)!
  if (isReply(last)) return todayOf(store, workspaceId)
  const day = dayIn(new Date(last.at), timezoneOf(store, workspaceId))
  if (!dueDate || dueDate > day) return dueDate
  return followUpDay(store, workspaceId, [...activities, ...news], day)
}

const firstMessage = ({ activities }: SalesLead) => activities.find(({ kind }) => kind === 'sent')

const messageIdsOf = ({ activities }: Pick<SalesLead, 'activities'>) =>
  activities.flatMap(({ messageId }) => (typeof messageId === 'string' ? messageId : []))

/** Null for a lead that was never written to from here, or that is closed and wasn't asked for by itself. */
function writtenTo(row: SalesRow, isAskedFor: boolean) {
  if (row.kind !== 'lead') return null
  const lead = documentOf<SalesLead>(row)
  const first = firstMessage(lead)
  if (!first) return null
  if (!isAskedFor && (lead.archived || lead.status !== 'active')) return null
  return {
    id: row.id,
    address: lead.email,
    sent: messageIdsOf({ activities: lead.activities.filter(one => one.kind === 'sent' && !one.platform) }),
    since: first.at,
    known: new Set(messageIdsOf(lead)),
  }
}
