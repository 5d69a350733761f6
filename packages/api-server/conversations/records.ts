import type { JsonObject, RunStatus } from '../records.ts'

/** Where a conversation belongs; an initiative has none. */
export type Surface = 'company_setup' | 'company_discussion' | 'growth'

export interface MissionLink {
  /** The linked record's id. */
  ref: string
  kind: string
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
}

export interface ToldEvents {
  events: MissionEvent[]
  /** How many there are in all, when `events` are only those that the reader doesn't know. */
  eventCount?: number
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
