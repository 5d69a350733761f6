import type { SalesAudience, SalesLead, SalesPipelineDocument } from '@quorvane/operating-contracts'
import type { ObservationRun } from '../observations/records.ts'

export type {
  SalesActivity,
  SalesAudience,
  SalesLead,
  SalesMove,
  SalesPipelineDocument,
} from '@quorvane/operating-contracts'

export interface SalesPipeline {
  id: string
  document: SalesPipelineDocument
}

export interface SalesRecord {
  id: string
  document: SalesLead | SalesAudience | SalesPipelineDocument
}

/** A lead as lists show it. */
export interface SalesLeadSummary
  extends Pick<
    SalesLead,
    | 'revision'
    | 'title'
    | 'company'
    | 'contactName'
    | 'email'
    | 'archived'
    | 'audienceId'
    | 'source'
    | 'fit'
    | 'stageId'
    | 'stageSince'
    | 'status'
    | 'lostReasonId'
    | 'dueDate'
    | 'valueCents'
    | 'currency'
    | 'outcome'
    | 'fields'
  > {
  kind: 'lead'
  id: string
  note: string
  /** Messages of the follow-up sent so far. */
  touches: number
  sentAt: string[]
  /** Which message got the reply, counting from 1. */
  replyTouch: number | null
  unansweredReply: boolean
  lastReply: string | null
  lastActivityAt: string
  hasDraft: boolean
}

export interface SalesEmailCapability {
  sendAvailable: boolean
  syncAvailable: boolean
  reason: string | null
  sender: string | null
}

export interface SalesOverview {
  pipeline: SalesPipeline
  audiences: { id: string; document: SalesAudience }[]
  leads: SalesLeadSummary[]
  /** The founder's day. */
  today: string
  emailCapability: SalesEmailCapability
  /** The standing instructions of an agent that looks for leads. */
  scoutPrompt: string
}

export interface SalesRecordDetail {
  record: SalesRecord
  /** An audience's leads. */
  related: SalesLeadSummary[]
  /** Turns of the sales agent, oldest first. */
  runs: ObservationRun[]
  pipeline: SalesPipelineDocument
  today: string
  emailCapability: SalesEmailCapability
}
