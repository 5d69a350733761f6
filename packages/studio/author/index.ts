// What the turns, the theme reading and the desktop use of the design author.
export { safeDocumentName } from './attachments/document-name.ts'
export { prepareAttachments } from './attachments/prepare.ts'
export type {
  AuthorDocument,
  AuthorImage,
  CreatorEvent,
  CreatorInput,
  CreatorResult,
  NativeCreatorDeps,
  TurnSeed,
} from './creator.ts'
export {
  currentStudioModel,
  isNativeStudioModel,
  NATIVE_STUDIO_MODEL_DESCRIPTORS,
  resolveStudioEffort,
} from './models.ts'
export { CAME_EARLIER } from './prompt/author-prompt.ts'
export { studioQuestionFormText } from './question-form.ts'
export { readyStudioModel } from './ready-model.ts'
export { runNativeCreator } from './run/run-native-creator.ts'
export type { AuthorEngine, AuthorRuntime, HostTool, RepositoryRow, RepositoryRuntime } from './runtime.ts'
export { copyStudioRepositoryAsset, type Repositories } from './tools/repository-asset.ts'
export { createStudioRepositoryTools } from './tools/repository-tools.ts'
export { type AuthorTiming, addTurnTiming } from './turn-timing.ts'
export type { AcceptedReview, VisualReview } from './visual-review.ts'
