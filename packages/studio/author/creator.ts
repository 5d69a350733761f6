// What one run of the design author is given, reports and answers.
import type { ReviewStatus } from '@shared/studio/project.ts'
import type { StudioQuestionForm } from '@shared/studio/question-form.ts'
import type { PreviewAction } from '../preview/action.ts'
import type { PreviewResult } from '../preview/preview.ts'
import type { BoardPreviewResult } from '../workspace/boards/board-capture.ts'
import type { AuthorRuntime, HostTool } from './runtime.ts'
import type { AuthorTiming } from './turn-timing.ts'
import type { AcceptedReview } from './visual-review.ts'

/** A picture that the author looks at with its image tools. */
export interface AuthorImage {
  path: string
  name: string
  note?: string
  mediaType: string
  imageDataUrl?: string
}

/** A file that the author reads with its own tools. */
export interface AuthorDocument {
  /** A plain file name, unique in its turn. */
  name: string
  mediaType: string
  bytes: Uint8Array
  /** It came with an earlier message. */
  isEarlier?: true
}

/** What changed since the author's last turn in this project. */
export interface TurnSeed {
  changedPaths: string[]
  pageIds: string[]
  lastReviewStatus: ReviewStatus
  lastReviewSummary: string | null
  /** By the founder or another program. */
  changedOnDisk?: string[]
}

export interface CreatorInput {
  setId: string
  /** The project's working tree. */
  workspaceRoot: string
  instruction: string
  modelId: string
  reasoningEffort?: string
  history: readonly { role: string; content: string }[]
  /** The standing design context; left out of the prompt of a turn with a seed. */
  contextPacket: string | null
  /** What TOKENS.md holds; the desktop writes it as a context file. */
  tokenContextPacket?: string
  artifactDesignMd: string | null
  turnSeed?: TurnSeed
  attachments?: readonly AuthorImage[]
  documents?: readonly AuthorDocument[]
  /** The turn recreates a product from its code. */
  codeImport?: true
  allowQuestions?: true
  /** The founder watches the canvas, so the author reviews nothing for itself. */
  attended?: true
  signal?: AbortSignal
}

export type CreatorEvent =
  | { type: 'status'; note: string }
  | { type: 'workspace_changed'; paths: string[] }
  | { type: 'preview'; sourcePath: string }
  | { type: 'context_compacted' }
  | { type: 'warning'; message: string }

export interface CreatorResult {
  /** Empty only when questions were sent instead. */
  message: string
  changedPaths: string[]
  inputTokens: number
  outputTokens: number
  costCents: number
  warnings: string[]
  timing: AuthorTiming
  /** Only while the tree is as it was reviewed. */
  nativeReview?: AcceptedReview
  questions?: StudioQuestionForm
}

export interface ScreenRenderOptions {
  path: string
  width?: number
  height?: number
  actions?: PreviewAction[]
  colorMode?: 'light' | 'dark'
}

export interface BoardRenderOptions {
  pageId: string
  sectionId?: string
  renderMode?: 'light' | 'dark'
}

export interface RepositoryAsset {
  repo?: string
  path: string
  destination: string
}

export interface CopiedAsset {
  repository: string
  sourcePath: string
  path: string
  bytes: number
  sha256: string
}

export interface NativeCreatorDeps {
  runtime: AuthorRuntime
  onEvent(event: CreatorEvent): void
  preview(options: ScreenRenderOptions): Promise<PreviewResult>
  previewBoard?(options: BoardRenderOptions): Promise<BoardPreviewResult>
  deleteFile?(path: string): Promise<{ path: string }>
  copyRepositoryAsset?(asset: RepositoryAsset): Promise<CopiedAsset>
  /** Offered after the design tools. */
  repositoryTools?: readonly HostTool[]
  /** Text by working-tree path below `.quorvane/context/`. */
  contextFiles?: Readonly<Record<string, string>>
  /** The folder of design templates that the author may read. */
  designTemplates?: string
  /** Where the tool's sessions are remembered; inside the working tree unless given. */
  sessionDirectory?: string
  /** The session folder unless given. */
  traceDirectory?: string
  /** A run that is no design turn: its own prompt and guidance, and no design tools. */
  task?: { prompt: string; guidance: string }
}
