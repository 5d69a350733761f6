export * from './author/index.ts'
export { PAGE_BRIDGE_SCRIPT } from './built-scripts/page-scripts.ts'
export { type BundleDiagnostic, WorkspaceBundleError } from './bundle/bundle-error.ts'
export type { BundleInput, WorkspaceBundle } from './bundle/bundle-workspace-entry.ts'
export { bundleWorkspaceEntry } from './bundle/bundle-workspace-entry.ts'
export { build, hostModules, transformSync } from './bundle/bundler.ts'
export {
  responseForCanvasFrame,
  responseForCommittedAsset,
  responseForWorkspaceAsset,
} from './canvas-documents/answers.ts'
export { workspaceDocumentCsp } from './canvas-documents/document-policy.ts'
export {
  buildWorkspaceCanvasDocument,
  markedWorkspaceSetId,
  stripWorkspaceAuthority,
} from './canvas-documents/secure-document.ts'
export {
  WORKSPACE_PROTOCOL_SCHEME,
  withoutQuery,
  workspaceSetIdFromUrl,
} from './canvas-documents/studio-address.ts'
export { type DesignCheckFinding, type DesignChecks, designChecksScript } from './checks/design-checks.ts'
export { type DeviceChrome, deviceChromeMetrics } from './chrome/device-chrome.ts'
export { presentDeviceDocument } from './chrome/device-document.ts'
export {
  codebaseRootAvailability,
  type RootAvailability,
  themeSourceAvailable,
} from './codebases/availability.ts'
export { CodebaseStore } from './codebases/codebase-store.ts'
export { importedDesignBrief } from './design-import/brief.ts'
export { installCanvasHarness, prepareCanvasPage } from './design-import/canvas-page.ts'
export {
  type DesignImport,
  type DesignImportResult,
  importDesignExport,
} from './design-import/import-design-export.ts'
export { createImportFetch } from './design-import/import-fetch.ts'
export { addImportedPage, deleteImportedPage } from './design-import/imported-pages.ts'
export { reactGlobalShim } from './design-import/react-shim.ts'
export {
  codeImportThemeFiles,
  importedThemeSourceFiles,
  type ThemeFile,
} from './design-import/theme-files.ts'
export type { FontFetcher } from './design-import/web-fonts.ts'
export { runStudioJob, type StudioJobContext } from './jobs/run-studio-job.ts'
export { collectVisualLanguage, followVisualLanguage, type VisualLanguage } from './jobs/visual-language.ts'
export { openHandoff } from './jobs/working-copy.ts'
export { readStudioHarness } from './page-bridge/studio-harness.ts'
export { buildPageDocuments } from './page-document/build-page-documents.ts'
export {
  buildCanvasPageDocument,
  checkpointDocumentsForScreens,
} from './page-document/checkpoint-documents.ts'
export { pageDocumentGroups } from './page-document/page-groups.ts'
export type { PreviewAction } from './preview/action.ts'
export {
  buildContactSheetDocument,
  type ContactSheetItem,
  renderWorkspaceContactSheet,
} from './preview/contact-sheet.ts'
export { executePreviewDocumentOn } from './preview/execute.ts'
export type * from './preview/preview.ts'
export { previewFiles } from './preview/preview-files.ts'
export { previewWorkspace } from './preview/preview-workspace.ts'
export { rememberPreviews } from './preview/remembered-previews.ts'
export { TIME_LIMITS } from './preview/time-limit.ts'
export { getHtmlAttribute } from './redaction/attribute.ts'
export {
  previewRequestLabel,
  type RedactionOptions,
  redactDiagnosticText,
  redactedFailure,
  workspaceDiagnosticPath,
} from './redaction/redact.ts'
export {
  createThemeAuthority,
  type ThemeAuthority,
  type ThemeFontAsset,
  type ThemeProposal,
} from './theme/authority.ts'
export type { TokenConformanceDiagnostic } from './theme/conformance/diagnostic.ts'
export { validateTokenConformance } from './theme/conformance/validate.ts'
export type { ThemeFontFace } from './theme/font-face.ts'
export type { ActiveTheme, ThemeMetadata, ThemeProvenanceFile } from './theme/metadata.ts'
export { THEME_CONTRACT } from './theme/questions.ts'
export { storedThemeReliedOn } from './theme/reliance.ts'
export { canonicalJson, themeRevision } from './theme/revision.ts'
export {
  applyColorMode,
  compileThemeRuntime,
  injectWorkspaceTheme,
  type ThemeRuntime,
} from './theme/runtime.ts'
export { StudioStore, type StudioStoreHooks } from './theme/studio-store.ts'
export { THEME_TEMPLATE_CSS } from './theme/template.ts'
export { createThemeAuthor } from './theme-reading/theme-author.ts'
export { createThemeExtractionService } from './theme-reading/theme-extraction.ts'
export * from './turns/index.ts'
export * from './workspace/index.ts'
