import type { ReviewStatus } from '@shared/studio/project.ts'
import type { StudioQuestionForm } from '@shared/studio/question-form.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import type { AuthorTiming, CreatorInput, CreatorResult, VisualReview } from '../../author/index.ts'
import type { WorkspaceCheckpoint } from '../../workspace/checkpoints/record.ts'
import type { PictureSets, Pictures } from '../leaving/build-handoff.ts'
import type { PreviewedScreen } from './diagnostics.ts'
import type { Usage } from './usage.ts'

export interface WorkspaceLoopInput {
  /** The founder's words, recorded in the draft and the checkpoint. */
  instruction: string
  /** The first author turn; repairs go on from it with words of their own. */
  author: CreatorInput
  contextReceiptJson: string
  repairBudget?: { mechanical: number; visual: number }
}

export interface WorkspaceLoopDeps {
  creator(input: CreatorInput): Promise<CreatorResult>
  discoverScreens(): WorkspaceScreen[]
  previewScreens(screens: WorkspaceScreen[], colorMode?: 'dark'): Promise<PreviewedScreen[]>
  beginDraft(): void
  markDraftRecoverable(stage: LoopStage): void
  /** Gives the project the draft that it had before the turn. */
  restoreDraft(): void
  /** Working-tree paths that differ from the head checkpoint. */
  changedSinceHead(): string[]
  checkpoint(input: {
    receipt: string
    reviewStatus: ReviewStatus
    screens: WorkspaceScreen[]
  }): Promise<WorkspaceCheckpoint>
  onStatus(note: string): void
  onWarning(message: string): void
}

export type LoopStage =
  | 'begin_draft'
  | 'creator'
  | 'restore_draft'
  | 'preview'
  | 'mechanical_validation'
  | 'mechanical_repair'
  | 'visual_repair'
  | 'checkpoint'
  | 'cancelled'

export type WorkspaceLoopResult = Usage & { review: VisualReview; timing?: AuthorTiming } & (
    | {
        kind: 'checkpoint'
        message: string
        checkpoint: WorkspaceCheckpoint
        pictures: PictureSets<Pictures>
        previewed: PreviewedScreen[]
      }
    /** Words alone: nothing in the project has changed. */
    | { kind: 'answer'; message: string }
    | { kind: 'questions'; message: string; questions: StudioQuestionForm }
    | {
        kind: 'failed'
        stage: LoopStage
        message: string
        reviewStatus: ReviewStatus
        screens: WorkspaceScreen[]
      }
  )
