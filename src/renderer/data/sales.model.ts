// Names, amounts and states of sales records, for every screen that shows them.
import type {
  SalesAudience,
  SalesEmailCapability,
  SalesLeadSummary,
  SalesOverview,
  SalesPipelineDocument,
  SalesRun,
} from '@quorvane/api-server'
import { type Hundredths, money } from '@quorvane/operating-contracts'
import { humanize } from '../lib/display-case.ts'

export interface AudienceRecord {
  id: string
  document: SalesAudience
}

export const stageName = ({ stages }: SalesPipelineDocument, id: string) =>
  stages.find(stage => stage.id === id)?.name ?? id

export const reasonName = ({ lostReasons }: SalesPipelineDocument, id: string | null) =>
  lostReasons.find(reason => reason.id === id)?.name ?? 'Lost'

/** For an audience that is named on its own. */
export const audienceTitle = ({ document }: AudienceRecord) => document.title || 'Untitled audience'

export const audienceName = (audiences: readonly AudienceRecord[], id: string | null) =>
  audiences.find(audience => audience.id === id)?.document.title ?? 'No audience'

export const salesLabel = humanize

export const formatMoney = (valueCents: Hundredths | null, currency: string) =>
  valueCents === null ? 'Amount open' : money(valueCents, currency)

/** In the last stage, and not lost. */
export const isWon = (
  { status, stageId }: Pick<SalesLeadSummary, 'status' | 'stageId'>,
  { stages }: SalesPipelineDocument,
) => status === 'active' && stageId === stages.at(-1)?.id

export const salesRunActive = ({ status }: Pick<SalesRun, 'status'>) =>
  ['queued', 'running', 'waiting'].includes(status.toLowerCase())

/** Why a lead's draft can't go out now; null when it can. */
export function sendBlocked(
  { status, email }: Pick<SalesLeadSummary, 'status' | 'email'>,
  mailbox: SalesEmailCapability | undefined,
): string | null {
  if (status === 'lost') return 'Reopen the lead to send.'
  if (!email) return 'Add an email address to send.'
  return mailbox?.sendAvailable ? null : (mailbox?.reason ?? 'Gmail sending is not connected.')
}

/** What an automation can be given to work on. */
export function salesContextOptions(overview: SalesOverview | undefined) {
  if (!overview) return []
  const { audiences, leads, pipeline } = overview
  return [
    ...audiences
      .filter(({ document }) => !document.archived)
      .map(audience => ({ value: audience.id, label: audienceTitle(audience), hint: 'Audience' })),
    ...leads
      .filter(lead => !lead.archived && lead.status === 'active')
      .map(({ id, title, stageId }) => ({
        value: id,
        label: title,
        hint: `Lead · ${stageName(pipeline.document, stageId)}`,
      })),
  ]
}
