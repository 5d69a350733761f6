// The records of a design project that both processes read.
import type { DevicePresentation } from './device-presentation.ts'
import type { StudioQuestionForm } from './question-form.ts'
import type { ScreenArtboard, ScreenPage } from './screen.ts'
import type { StudioSelection } from './selection.ts'

export type ReviewStatus = 'unreviewed' | 'passed' | 'needs_review' | 'review_unavailable'

export interface WorkspaceDraft {
  /** A turn is working on the tree; or it stopped, and the tree stays for a retry. */
  status: 'editing' | 'recoverable'
  startedAt: string
  instruction: string
  lastErrorStage: string | null
}

export interface ProjectSummary {
  id: string
  name: string
  /** Absent for a project made in the studio. */
  origin?: 'import' | 'code'
  /** The build hand-off that the project was rebuilt from. */
  handoff?: { projectId: string; checkpoint: number }
  createdAt: string
  updatedAt: string
  reviewStatus: ReviewStatus
  draft: WorkspaceDraft | null
  headCheckpoint: number | null
  /** Imported canvases that were not read yet; imports only. */
  canvasesPending?: number
  /**
   * Its records can't be read, so that it has no pages. Restoring `headCheckpoint`, its newest readable version,
   * brings it back; without one it can only be deleted.
   */
  damaged?: true
}

/** One entry of the Design screen's canvas list. */
export interface WorkspacePageEntry {
  /** The screen's id, or the id of an empty named page. */
  id: string
  /** Absent for a screen that no checkpoint holds yet. */
  updatedAt?: string
  page?: ScreenPage
  colorModes?: ScreenColorModes
  device?: DevicePresentation
  artboard?: ScreenArtboard
  name: string
  width: number
  height: number
  x: number
  y: number
  projectionKind: 'checkpoint-document' | 'empty-page'
  /** Its page lists it already, and it has yet to be drawn. */
  unwritten?: true
  /** Of what the accepted version shows; absent before the first and for a blank page. */
  contentHash?: string
}

/** The ids of the two renderings of one screen. */
export interface ScreenColorModes {
  light: string
  dark: string
}

/** One of the distinct contents that a page or a whole project had. */
export interface PageVersion {
  n: number
  at: string
  instruction: string
  /** Its beginning: whole, the receipts of some hundred versions are more than a window takes. */
  receipt: string
  contentHash: string
  active: boolean
  /** Names the other pages that making it current changes. */
  changes?: string
  /** Names the pages made since, which making it current takes away. */
  removes?: string
  /** Its record is damaged: it is kept, but can't be shown or restored. */
  unreadable?: true
}

export interface ConversationMessage {
  id: string
  role: 'user' | 'assistant'
  content: string
  createdAt: string
  attachments?: ConversationAttachment[]
  /** An initiative's agent asked for this, not the founder. */
  fromInitiative?: true
  /** Why an assistant's turn ended without a checkpoint. */
  failure?: { stage: string; message: string }
  receipt?: ConversationReceipt
  /** What these screens had before the turn already, said once of each. */
  earlierFaults?: { screenIds: string[]; text: string }
  questions?: StudioQuestionForm
  contextCompacted?: true
  /** Labels of the canvas elements selected with a founder's message. */
  selections?: string[]
  /** Those elements, and the files besides pictures, for another try. */
  picked?: StudioSelection[]
  documents?: ConversationAttachment[]
  /** The screen that they had clicked, for another try. */
  activeScreenId?: string
}

export interface ConversationAttachment {
  name: string
  mediaType: string
  sha256: string
}

export interface ConversationReceipt {
  reviewStatus: ReviewStatus
  changedFiles: string[]
  pageIds: string[]
  costCents: number
  latencyMs: number
  timing?: TurnTiming
  themeRevision?: string | null
}

export interface TurnTiming {
  authorMs: number
  hostMs: number
  apiCalls: number
  renders: number
  boards: number
  headMs: number
  midMs: number
  tailMs: number
}
