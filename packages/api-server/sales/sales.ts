import { randomUUID } from 'node:crypto'
import {
  emailAddress,
  type SalesAudience,
  type SalesLead,
  type SalesPipelineDocument,
  salesAudience,
  salesLead,
  salesPipeline,
} from '@quorvane/operating-contracts'
import { z } from 'zod'
import { todayOf } from '../account/clock.ts'
import { findConversationIn } from '../conversations/conversation.ts'
import { gmailConnections } from '../integrations/gmail-connection.ts'
import { checked, notFound, Refusal } from '../refusal.ts'
import { publishingOf } from '../social/publishing.ts'
import { seenRevision } from '../store/current.ts'
import { requestId } from '../store/once.ts'
import { idOf } from '../store/record-id.ts'
import { saveOnce } from '../store/save-once.ts'
import type { Store } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import type { WorkspaceRow } from '../workspaces/workspace.ts'
import { inThread, lastLetter } from './correspondence.ts'
import { leadSummary } from './lead-summary.ts'
import type { SalesEmailCapability, SalesOverview, SalesRecord, SalesRecordDetail } from './records.ts'
import { documentOf, findSalesRow, pipelineOf, type SalesRow, writeSalesRecord } from './sales-record.ts'
import { talkAbout } from './sales-talk.ts'
import { scoutPrompt } from './scout-prompt.ts'

function mailboxOf(store: Store, workspaceId: string): SalesEmailCapability {
  const [mailbox] = gmailConnections(store, workspaceId)
  const isReady = mailbox !== undefined && !mailbox.metadata.lastCheck.refused
  return {
    sendAvailable: isReady,
    // Leads answer on their networks too.
    syncAvailable: isReady || publishingOf(store, workspaceId) !== null,
    reason: isReady
      ? null
      : mailbox
        ? 'Gmail can’t be used now. Check it in Settings → Integrations.'
        : 'Connect Gmail in Settings → Integrations to send messages.',
    sender: mailbox?.metadata.email ?? null,
  }
}

export const rowsOf = (store: Store, workspaceId: string, kind: 'audience' | 'lead') =>
  store.all<SalesRow>(
    'SELECT * FROM sales_records WHERE workspace_id = ? AND kind = ? ORDER BY rowid DESC',
    workspaceId,
    kind,
  )

/** The newest first. */
export const leadsOf = (store: Store, workspaceId: string) =>
  rowsOf(store, workspaceId, 'lead').map(leadSummary)

/** Those that weren't archived, the newest first. */
export const audiencesOf = (store: Store, workspaceId: string) =>
  rowsOf(store, workspaceId, 'audience')
    .map(row => ({ id: row.id, ...documentOf<SalesAudience>(row) }))
    .filter(({ archived }) => !archived)

export const listSalesRecords = inWorkspace.query(
  ({ ctx: { store, workspace } }): SalesOverview => ({
    pipeline: pipelineOf(store, workspace.id),
    audiences: rowsOf(store, workspace.id, 'audience').map(row => ({
      id: row.id,
      document: documentOf<SalesAudience>(row),
    })),
    leads: leadsOf(store, workspace.id),
    today: todayOf(store, workspace.id),
    emailCapability: mailboxOf(store, workspace.id),
    scoutPrompt,
  }),
)

export const getSalesRecord = inWorkspace
  .input(z.object({ recordId: idOf('sales_records') }))
  .query(({ ctx, input }): SalesRecordDetail => {
    const { store, workspace } = ctx
    const row = findSalesRow(store, workspace.id, input.recordId)
    return {
      record: { id: row.id, document: documentOf(row) },
      related:
        row.kind === 'audience'
          ? leadsOf(store, workspace.id).filter(lead => lead.audienceId === row.id)
          : [],
      talk: talkAbout(ctx, row.id),
      pipeline: pipelineOf(store, workspace.id).document,
      today: todayOf(store, workspace.id),
      emailCapability: mailboxOf(store, workspace.id),
      threadSubject:
        row.kind === 'lead'
          ? inThread(lastLetter(store, workspace.id, row.id, documentOf<SalesLead>(row)))
          : '',
    }
  })

export const saveSalesRecord = inWorkspace
  .input(
    z.object({
      recordId: idOf('sales_records').optional(),
      expectedRevision: seenRevision.optional(),
      document: z.union([salesLead, salesAudience, salesPipeline]),
      requestId,
    }),
  )
  .mutation(({ ctx: { store, workspace }, input }): SalesRecord => {
    const { document } = input
    const kind = 'kind' in document ? (document.kind as 'lead' | 'audience') : 'pipeline'
    return store.write(touch => {
      const { id } = saveOnce(store, workspace.id, 'saveSalesRecord', input, {
        id: input.recordId,
        expectedRevision: input.expectedRevision,
        find: id => findSalesRow(store, workspace.id, id),
        revisionOf: row => documentOf(row).revision,
        write(known) {
          if (known && known.kind !== kind) throw notFound(kind)
          if (!known && kind === 'pipeline')
            throw new Refusal('BAD_REQUEST', 'This workspace has its pipeline already.')
          requireLinked(store, workspace, document)
          if (kind === 'pipeline') requireUnused(store, workspace.id, document as SalesPipelineDocument)
          const place = known ?? { id: randomUUID(), workspace_id: workspace.id, kind }
          const stored = known && documentOf(known)
          if (kind === 'lead') requireAddress(document as SalesLead, stored as SalesLead | null)
          const standing =
            stored && kind === 'lead' ? standingOf(stored as SalesLead, document as SalesLead) : {}
          const saved = writeSalesRecord(store, touch, place, {
            ...document,
            ...standing,
            revision: stored?.revision ?? 0,
          })
          return { id: saved.id, revision: saved.document.revision }
        },
      })
      return { id, document: documentOf(findSalesRow(store, workspace.id, id)) }
    })
  })

/** One that stood there before holds no other change back. */
function requireAddress({ email }: SalesLead, stored: SalesLead | null) {
  if (email && email !== stored?.email) checked(emailAddress, email)
}

/** Where a lead stands changes by moving it alone. */
const standingOf = (
  { stageId, stageSince, status, lostReasonId, chosenDay, dueDate }: SalesLead,
  edited: SalesLead,
) => ({
  stageId,
  stageSince,
  status,
  lostReasonId,
  chosenDay: edited.dueDate === dueDate ? chosenDay : edited.dueDate,
})

/** No lead may be left in a stage, or lost for a reason, that is gone. */
function requireUnused(store: Store, workspaceId: string, { stages, lostReasons }: SalesPipelineDocument) {
  const has = (all: { id: string }[], id: string) => all.some(one => one.id === id)
  const before = pipelineOf(store, workspaceId).document
  for (const { stageId, lostReasonId } of leadsOf(store, workspaceId)) {
    const stage = !has(stages, stageId) && before.stages.find(({ id }) => id === stageId)
    if (stage) throw new Refusal('CONFLICT', `Leads stand in ${stage.name}. Move them first.`)
    const reason =
      lostReasonId &&
      !has(lostReasons, lostReasonId) &&
      before.lostReasons.find(({ id }) => id === lostReasonId)
    if (reason) throw new Refusal('CONFLICT', `Leads were lost for the reason “${reason.name}”, so it stays.`)
  }
}

function requireLinked(store: Store, workspace: WorkspaceRow, document: SalesRecord['document']) {
  if (!('kind' in document)) return
  const { missionId, audienceId } = document as { missionId: string | null; audienceId?: string | null }
  if (missionId) findConversationIn(store, workspace, missionId)
  if (audienceId && findSalesRow(store, workspace.id, audienceId).kind !== 'audience')
    throw notFound('audience')
}
