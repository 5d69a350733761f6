import type { AttachmentDetail, MissionMessage } from '@quorvane/api-server'
import type { Author } from './conversation.model.ts'
import type { GraphTool } from './tool-call.ts'

/** One row of a room's stream. */

export interface GraphEvent {
  id: string
  kind: 'DECISION' | 'APPROVAL' | 'EVIDENCE' | 'STATUS' | 'WARN' | 'MSG'
  /** Who said it; event rows have none. */
  label: Author | null
  at: string
  title: string
  detail: string | null
  ref: string | null
  tool?: GraphTool
  /** The tool’s texts are read when it is opened. */
  isClosed?: true
  href?: string | null
  buildId?: string
  reviewId?: string
  setupRef?: { kind: 'automation' | 'observation'; id: string }
  attachments?: string[]
  attachmentDetails?: AttachmentDetail[]
  receipt?: MissionMessage['receipt']
  pending?: true
}
