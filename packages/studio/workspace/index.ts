// What the rest of the studio and the main process use of the project store.
export { artboardGuidance } from '@shared/studio/artboards.ts'
export { layoutStudioBoard } from '@shared/studio/board-layout.ts'
export type { CanvasMode, CanvasRegistry, CanvasSection } from '@shared/studio/canvas.ts'
export { STUDIO_DEFAULT_MODEL } from '@shared/studio/default-model.ts'
export {
  type DevicePresentation,
  parseDevicePresentation,
  resolveDevicePresentation,
} from '@shared/studio/device-presentation.ts'
export { MEDIA, type Medium, mediumForInstruction } from '@shared/studio/media.ts'
export type { WorkspacePage } from '@shared/studio/page.ts'
export type {
  ConversationMessage,
  ConversationReceipt,
  ReviewStatus,
  TurnTiming,
  WorkspaceDraft,
  WorkspacePageEntry,
} from '@shared/studio/project.ts'
export { remapStudioBoard } from '@shared/studio/remap-board.ts'
export {
  emptyPageId,
  isEmptyPageId,
  pageIdFromEmptyPageId,
  screenDevice,
  type WorkspaceScreen,
} from '@shared/studio/screen.ts'
export { viewportForScreen } from '@shared/studio/viewport.ts'
export {
  type BoardPreviewRequest,
  type BoardPreviewResult,
  previewWorkspaceBoard,
} from './boards/board-capture.ts'
export { canvasScreens } from './canvases/artboard-screens.ts'
export { canvasModeInput, HARNESS_SCRIPT_PATH, injectCanvasMode } from './canvases/canvas-mode.ts'
export { CANVAS_STATE_FILE, readCanvasState } from './canvases/canvas-state.ts'
export { isClaudeDesignHarness, isClaudeHarnessFile } from './canvases/imported-scripts.ts'
export { pendingCanvases, refreshCanvasHarness } from './canvases/pending.ts'
export {
  type CanvasProbe,
  isCanvasRegistrySections,
  probeCanvas,
  refreshCanvasRegistries,
  registryHasArtboards,
} from './canvases/registry.ts'
export { type CommitInput, commitWorkspace, workspaceChangesSinceHead } from './checkpoints/commit.ts'
export {
  listWorkspaceCheckpoints,
  prepareWorkspaceCheckpoints,
  readAcceptedWorkspaceFiles,
  readAcceptedWorkspacePageDocument,
  readAcceptedWorkspaceProjections,
  validateWorkspaceCheckpoint,
} from './checkpoints/reads.ts'
export type { BlobReference, WorkspaceCheckpoint } from './checkpoints/record.ts'
export { restoreWorkspaceCheckpoint } from './checkpoints/restore.ts'
export { type SafeFilesystem, safeFilesystem } from './files/safe-filesystem.ts'
export { STUDIO_PAGE_GUIDANCE } from './pages/page-guidance.ts'
export { listWorkspacePages, readWorkspaceProjection } from './pages/page-list.ts'
export { PAGES_FILE, parseWorkspacePages, readWorkspacePages, uniquePageId } from './pages/page-manifest.ts'
export { saveWorkspacePages } from './pages/save-pages.ts'
export { projectionDocumentForCanvas } from './projections/marked-base.ts'
export { darkModeCheckFor, workspaceScreenColorModes } from './screens/color-modes.ts'
export { discoverImportedScreens, discoverWorkspaceScreens } from './screens/discover.ts'
export { applyWorkspacePreviewHeights, workspacePreviewSettings } from './screens/screen-frame.ts'
export type { WorkspaceSet } from './store/records.ts'
export { WorkspaceStore } from './store/workspace-store.ts'
export { lockWorkspaceContext, restoreContextWritable } from './tree/context-lock.ts'
export {
  changedPathsBetween,
  sameSnapshot,
  snapshotWorkspace,
  type WorkspaceSnapshot,
} from './tree/snapshot.ts'
