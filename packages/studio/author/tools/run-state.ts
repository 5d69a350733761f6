// What the tools of one run share with each other and with the run.
import type { StudioQuestionForm } from '@shared/studio/question-form.ts'
import type { WorkspaceSnapshot } from '../../workspace/tree/snapshot.ts'
import type { AcceptedReview } from '../visual-review.ts'

export interface RunState {
  root: string
  /** The editable part of the tree when the run began, and as it is now. */
  before: WorkspaceSnapshot
  now(): WorkspaceSnapshot
  /** The tree at the last screen render that succeeded. */
  renderedAt?: WorkspaceSnapshot
  /** The tree at the last render of each whole page. */
  boardsAt: Map<string, WorkspaceSnapshot>
  review?: { review: AcceptedReview; at: WorkspaceSnapshot }
  questions?: StudioQuestionForm
}
