/** A status of the source from which a case came. */
export interface SourceStatus {
  value: string
  label?: string
  category: 'open' | 'pending' | 'closed' | (string & {})
}

export interface CaseMessage {
  id: string
  author: 'customer' | 'support' | (string & {})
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
  latestMessage: { author: string; content: string; at: string } | null
  work: { lastUnansweredCustomerAt: string | null }
}

export interface CasePage {
  items: ListedCase[]
  nextCursor?: string
  total: number
  topics: string[]
}

export interface CaseRecord extends CaseIdentity {
  /** The initiative that was started for it. */
  missionId: string | null
  source: { topic: string; lastSyncedAt: string; unavailableAt: string | null }
  work: { revision: number; state: 'open' | 'resolved'; outcome: string | null }
  messages: CaseMessage[]
}
