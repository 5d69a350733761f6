import type { SalesAudience, SalesLead, SalesPipelineDocument } from '@quorvane/operating-contracts'
import type { AutomationRunStatus } from '../automations/records.ts'
import type { RunPromptRecord } from '../decisions/records.ts'
import type { Engine } from '../records.ts'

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
  /** What the mail server says of the last letter, if it did not arrive. */
  notDelivered?: string
  /** The next step, where the founder chose the day on which the lead is due, as for a call. */
  agreedStep?: string
  lastActivityAt: string
  hasDraft: boolean
}

export interface SalesEmailCapability {
  sendAvailable: boolean
  syncAvailable: boolean
  reason: string | null
  sender: string | null
}

/** A network on which a lead may be written to. */
export interface LeadChannel {
  channel: string
  /** The saved handle for which this holds; null where the lead has none there. */
  handle: string | null
  open: boolean
  /** Who a message would reach: the handle, or who wrote to the company. Null while it is closed. */
  to: string | null
  /** Why it is closed, or what to expect of it. */
  reason: string | null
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

/** One turn of the sales agent. */
export interface SalesRun {
  id: string
  status: AutomationRunStatus
  messages: { role: string; text: string; at: string }[]
  /** What it is doing now. */
  activity: string
  error: string | null
}

/** What was said with the sales agent about one record. */
export interface SalesTalk {
  /** Oldest first. */
  runs: SalesRun[]
  /** Which agent it was last; null before the first turn. */
  selection: { engine: Engine; model: string; effort: string | null } | null
  /** What the agent asks before it goes on. */
  prompts: RunPromptRecord[]
}

/** The talk about all audiences, one a workspace. */
export interface SalesChat {
  recordId: string
  talk: SalesTalk
}

export interface SalesRecordDetail {
  record: SalesRecord
  /** An audience's leads. */
  related: SalesLeadSummary[]
  talk: SalesTalk
  pipeline: SalesPipelineDocument
  today: string
  emailCapability: SalesEmailCapability
  /** What a lead's next letter is about where it has no subject of its own; empty without one before it. */
  threadSubject: string
}
