import type { StudioQuestionForm } from '@shared/studio/question-form.ts'
import { sameSnapshot, snapshotWorkspace, type WorkspaceSnapshot } from '../../workspace/tree/snapshot.ts'
import type { CreatorInput, NativeCreatorDeps } from '../creator.ts'
import type { HostTool } from '../runtime.ts'
import type { AcceptedReview } from '../visual-review.ts'
import { afterQuestionsRefused, askFounderTool } from './ask-founder.ts'
import { deleteWorkspaceTool } from './delete-workspace.ts'
import { listReferenceImagesTool, readAttachedImageTool, readReferenceImageTool } from './reference-images.ts'
import { renderBoardTool } from './render-board.ts'
import { renderWorkspaceTool } from './render-workspace.ts'
import { copyRepositoryAssetTool } from './repository-asset.ts'
import type { RunState } from './run-state.ts'
import { submitReviewTool } from './submit-review.ts'

export interface AuthorTools {
  tools: HostTool[]
  /** The form with which the author ended its turn. */
  questions(): StudioQuestionForm | undefined
  /** The author's review of the tree as it is now; an older one counts for nothing. */
  reviewOf(now: WorkspaceSnapshot): AcceptedReview | undefined
}

/** `before` is the tree as the run found it. */
export function createAuthorTools(
  input: CreatorInput,
  deps: NativeCreatorDeps,
  root: string,
  before: WorkspaceSnapshot,
): AuthorTools {
  const state: RunState = {
    root,
    before,
    now: () => snapshotWorkspace(root, 'editable'),
    boardsAt: new Map(),
  }
  const offered = deps.task ? [] : designTools(input, deps, state)
  const tools = input.allowQuestions
    ? [...offered.map(tool => afterQuestionsRefused(tool, state)), askFounderTool(state, deps)]
    : offered
  return {
    tools,
    questions: () => state.questions,
    reviewOf: now => (state.review && sameSnapshot(state.review.at, now) ? state.review.review : undefined),
  }
}

function designTools(
  { attachments = [], attended }: CreatorInput,
  deps: NativeCreatorDeps,
  state: RunState,
): HostTool[] {
  return [
    copyRepositoryAssetTool(deps, attachments, state.root),
    deleteWorkspaceTool(deps),
    renderWorkspaceTool(state, deps),
    renderBoardTool(state, deps),
    listReferenceImagesTool(attachments),
    readAttachedImageTool(attachments),
    ...(attended ? [] : [submitReviewTool(state, deps.previewBoard !== undefined)]),
    readReferenceImageTool(state.root),
    ...(deps.repositoryTools ?? []),
  ]
}
