import type {
  ConversationMessage,
  ConversationReceipt,
  ReviewStatus,
  TurnTiming,
  WorkspaceDraft,
} from '@shared/studio/project.ts'
import { isStudioQuestionForm } from '@shared/studio/question-form.ts'
import type { ScreenArtboard, WorkspaceScreen } from '@shared/studio/screen.ts'
import { isSelection } from '@shared/studio/selection.ts'
import { z } from 'zod'
import { SHA256 } from './identifiers.ts'

/** A project's manifest, `set.json`. */
export interface WorkspaceSet {
  schemaVersion: 2
  engine: 'tessaloom'
  id: string
  workspaceSlug?: string
  activeShadowId?: string | null
  /** Absent for a project made in the studio. */
  origin?: 'import' | 'code'
  /** The build hand-off that the project was rebuilt from. */
  handoff?: { projectId: string; checkpoint: number }
  /** The initiative's request that was worked on here last. */
  designJob?: string
  /** The checkpoint that was handed off to an initiative last. */
  delivered?: number
  name: string
  createdAt: string
  updatedAt: string
  frameOrder: string[]
  screens: WorkspaceScreen[]
  /** By screen id, also of screens that are gone: no version takes the founder's names back. */
  givenNames?: Record<string, string>
  headCheckpoint: number | null
  reviewStatus: ReviewStatus
  draft: WorkspaceDraft | null
}

/** What a checkpoint shows: its screens in frame order, and its review. */
export interface SetManifest {
  frameOrder: string[]
  screens: WorkspaceScreen[]
  reviewStatus: ReviewStatus
}

// Every object is loose: what a newer release or a turn adds survives each rewrite.

const reviewStatus = z.enum(['unreviewed', 'passed', 'needs_review', 'review_unavailable'])

const screenArtboard = z.looseObject({ section: z.string(), id: z.string() })

/** Viewport, device and board are judged where they are used. */
const screenBase = z.looseObject({
  id: z.string(),
  name: z.string(),
  sourcePath: z.string(),
  x: z.number(),
  y: z.number(),
  width: z.number(),
  height: z.number(),
  artboard: screenArtboard.optional(),
})
const screen = screenBase.extend({ page: z.looseObject({ id: z.string(), name: z.string() }).optional() })

const draft = z.looseObject({
  status: z.enum(['editing', 'recoverable']),
  startedAt: z.string(),
  instruction: z.string(),
  lastErrorStage: z.string().nullable(),
})

const workspaceSet = z.looseObject({
  schemaVersion: z.literal(2),
  engine: z.literal('tessaloom'),
  id: z.string(),
  workspaceSlug: z.string().optional(),
  activeShadowId: z.string().nullish(),
  origin: z.enum(['import', 'code']).optional(),
  handoff: z.looseObject({ projectId: z.string(), checkpoint: z.number() }).optional(),
  designJob: z.string().optional(),
  delivered: z.int().min(1).optional(),
  name: z.string(),
  createdAt: z.string(),
  updatedAt: z.string(),
  frameOrder: z.array(z.string()),
  screens: z.array(screen),
  givenNames: z.record(z.string(), z.string()).optional(),
  headCheckpoint: z.int().min(1).nullable(),
  reviewStatus,
  draft: draft.nullable(),
})

const duration = z.number().min(0)
const turnTiming = z.looseObject({
  authorMs: duration,
  hostMs: duration,
  apiCalls: duration,
  renders: duration,
  boards: duration,
  headMs: duration,
  midMs: duration,
  tailMs: duration,
})

const conversationReceipt = z.looseObject({
  reviewStatus,
  changedFiles: z.array(z.string()),
  pageIds: z.array(z.string()),
  costCents: z.int().min(0),
  latencyMs: duration,
  timing: turnTiming.optional(),
})

const conversationFile = z.looseObject({
  name: z.string(),
  mediaType: z.string(),
  sha256: z.string().regex(SHA256),
})
const conversationAttachment = conversationFile.extend({ mediaType: z.string().startsWith('image/') })

const conversationMessage = z.looseObject({
  id: z.string(),
  role: z.enum(['user', 'assistant']),
  content: z.string(),
  createdAt: z.string(),
  attachments: z.array(conversationAttachment).optional(),
  failure: z.looseObject({ stage: z.string(), message: z.string() }).optional(),
  receipt: conversationReceipt.optional(),
  earlierFaults: z.looseObject({ screenIds: z.array(z.string()), text: z.string() }).optional(),
  questions: z.custom(isStudioQuestionForm).optional(),
  contextCompacted: z.literal(true).optional(),
  fromInitiative: z.literal(true).optional(),
  selections: z.array(z.string()).optional(),
  picked: z.array(z.custom(isSelection)).optional(),
  documents: z.array(conversationFile).optional(),
  activeScreenId: z.string().optional(),
})

const accepts =
  <T>(schema: z.ZodType) =>
  (value: unknown): value is T =>
    schema.safeParse(value).success

export const isReviewStatus = accepts<ReviewStatus>(reviewStatus)
export const isScreenArtboard = accepts<ScreenArtboard>(screenArtboard)
export const isScreen = accepts<WorkspaceScreen>(screen)
/** Checkpoints carry a screen's page as it is. */
export const isCheckpointScreen = accepts<WorkspaceScreen>(screenBase)
export const isDraft = accepts<WorkspaceDraft>(draft)
export const isWorkspaceSet = accepts<WorkspaceSet>(workspaceSet)
export const isTurnTiming = accepts<TurnTiming>(turnTiming)
export const isConversationReceipt = accepts<ConversationReceipt>(conversationReceipt)
export const isConversationMessage = accepts<ConversationMessage>(conversationMessage)

/** A record that no reader accepts would make its project vanish. */
export function assertWorkspaceSet(set: unknown): asserts set is WorkspaceSet {
  if (!isWorkspaceSet(set)) throw new Error('Invalid workspace set')
}
