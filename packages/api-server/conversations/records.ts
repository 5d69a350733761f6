import type { JsonObject, RunStatus } from '../records.ts'

/** Where a conversation belongs; an initiative has none. */
export type Surface = 'company_setup' | 'company_discussion' | 'growth'

/**
 * What a conversation can point to. `initiatives/link-roads.test.ts` names for each kind who makes such a link and who
 * reads it, and goes from the one to the other.
 */
export type LinkKind =
  | 'plan'
  | 'plan_draft'
  | 'discussion_note'
  | 'discussion_handoff'
  | 'measurement'
  | 'support_case'
  | 'sales_record'
  | 'media'
  | 'design_request'
  | 'design'
  | 'build'
  | 'automation'
  | 'workspace_setup_brief'
  | 'workspace_setup_build'

export interface MissionLink {
  /** The linked record's id. */
  ref: string
  kind: LinkKind
  title: string | null
  metadata: JsonObject
}

export interface MissionEvent {
  id: string
  /** verdict, approval, tool_call, thinking, error, agent_note, agent_spawn and others. */
  type: string
  title: string
  description: string | null
  createdAt: string
  toolName: string | null
  /** artifact, build, closing_review, automation or observation. */
  resourceType: string | null
  resourceId: string | null
  metadata: JsonObject
  /** Its metadata holds only what the closed row of a step shows; `getMissionStep` tells all of it. */
  isClosed?: true
}

export interface AttachmentDetail {
  id: string
  title: string
  mimeType: string
}

export interface MissionMessage {
  id: string
  /** "User" without a `userId` is the system's own message. */
  role: 'User' | 'Agent'
  userId: string | null
  content: string
  createdAt: string
  updatedAt: string
  mediaIds: string[]
  attachmentDetails: AttachmentDetail[]
  receipt: { runId: string; entryCount: number } | null
}

/** What was said and done. The counts are of all that there is, when only what the reader doesn't know is told. */
export interface Told {
  events: MissionEvent[]
  eventCount?: number
  messages: MissionMessage[]
  messageCount?: number
  /** Where `getEarlierTalk` goes on with what came before; none from the first word on. */
  earlier?: string
}

export interface QueuedMessage {
  id: string
  content: string
  createdAt: string
}

export interface CurrentRun {
  id: string
  status: RunStatus
  errorMessage: string | null
  finishedAt: string | null
  capabilities: { model: string | null }
}

export interface EngineOptions {
  model: string | null
  effort: string | null
  surface: Surface | null
  intakeCompletedAt: string | null
  workingDirectory: string | null
  buildWorkingDirectory: string | null
}
