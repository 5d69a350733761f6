import type { ActionStatus } from '../decisions/records.ts'
import type { JsonObject } from '../records.ts'

/** A status of the source from which a case came. */
export interface SourceStatus {
  value: string
  label?: string
  category: 'open' | 'pending' | 'closed' | (string & {})
}

export interface CaseMessage {
  id: string
  author: 'customer' | 'support' | (string & {})
  /** Who it was, where neither the customer nor the company. */
  writer?: string | null
  content: string
  /** When it was written. */
  sourceCreatedAt: string
}

/** The support agent's latest work on a case. */
export interface CaseInvestigation {
  status: 'queued' | 'running' | 'failed' | 'finished'
  activity?: string
  href?: string
}

interface CaseIdentity {
  id: string
  title: string
  customerRef: string
  severity: string | null
  reportedAt: string
  sourceStatus: SourceStatus | null
  investigation: CaseInvestigation | null
}

export interface ListedCase extends CaseIdentity {
  /** Its conversation, the oldest message first. */
  sources: { topic: string; messages: { content: string }[] }[]
  latestMessage: { author: string; writer?: string | null; content: string; at: string } | null
  work: { lastUnansweredCustomerAt: string | null }
}

export interface CasePage {
  items: ListedCase[]
  nextCursor?: string
  total: number
  topics: string[]
}

/** What the support agent found out. */
export interface CaseFinding {
  caseIds: string[]
  summary: string
  /** Why it matters. */
  relevance?: string
  disposition?: 'ready_to_close' | 'needs_reply' | 'needs_work' | 'waiting' | (string & {})
  statusRecommendations?: { caseId: string; status: string; reason: string }[]
  evidence?: { caseId: string; detail: string }[]
  founderQuestions?: string[]
  verification?: { status: 'needs_evidence' | 'verified' | (string & {}); notes?: string[] }
  replyOmissions?: { caseId: string; reason: string }[]
  closureReason?: string
  productWorkItem?: { id: string; title: string }
  productHandoffError?: string
  diagnosis?: 'suspected_bug' | 'verified_bug' | (string & {})
  bugBuild?: { state: 'started' | 'proposed' | 'failed'; route?: string; note?: string }
}

export interface TriageDigest {
  automationRunId?: string
  groups?: CaseFinding[]
  reports?: { caseId: string; sourceRevision?: string | null; readError?: string }[]
}

export interface CaseEvent {
  id: string
  kind: string
  body: string
  authorType: 'founder' | 'agent' | 'system' | (string & {})
  metadata: JsonObject
  createdAt: string
}

/** The link of a case to an action that was proposed for it. */
export interface CaseActionLink {
  actionId: string
  /** "approved", "dispatching" and "reconciling" are still on their way to the source. */
  dispatchState: 'proposed' | 'approved' | 'dispatching' | 'reconciling' | 'succeeded' | 'failed'
  createdAt: string
  errorMessage: string | null
  /** By which the founder settles one whose outcome nobody knows. */
  executionId: string | null
}

export interface CaseRecord extends CaseIdentity {
  /** What the customer's letters call them. */
  customerName?: string | null
  /** The initiative that was started for it. */
  missionId: string | null
  triage: TriageDigest | null
  /** None for a case that was made here. */
  source: {
    topic: string
    lastSyncedAt: string | null
    unavailableAt: string | null
    /** The thread of the social inbox that it was made of. */
    threadId?: string | null
  } | null
  sourceRevision: string | null
  work: {
    revision: number
    state: 'open' | 'resolved'
    outcome: string | null
    dueReason: 'check_back' | null
    dueAt: string | null
    pendingWakeUpId: string | null
    pendingDraftEventId: string | null
  }
  messages: CaseMessage[]
  events: CaseEvent[]
  actions: CaseActionLink[]
  actionRows: { id: string; status: ActionStatus; payload: JsonObject }[]
  /** Answers that the support agent offers, the newest first. */
  suggestions: { id: string; content: string; createdAt: string }[]
}

export interface CaseCapabilities {
  available: boolean
  /** Why nothing can be done in the source. */
  reason: string
  statuses: SourceStatus[]
  reply: { supported: boolean; maxLength: number }
}

/** The system in which customers write to the company. */
export interface CxConnection {
  id: string
  status: 'Active' | 'Failed'
  importedCases: number
  mailbox?: string
  sender?: { email: string }
  sync: {
    paused: boolean
    /** While an import is part-way. */
    cursor?: string | null
    initialScanDone: boolean
    lastCompletedAt: string | null
    lastError: string | null
  }
}
