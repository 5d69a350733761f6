export { type DesignCheckFinding, type DesignChecks, designChecksScript } from './checks/design-checks.ts'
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
  type ThemeProposalSummary,
} from './theme/authority.ts'
export { type TokenConformanceDiagnostic, validateTokenConformance } from './theme/conformance/validate.ts'
export type { ActiveTheme, ThemeFontFace, ThemeMetadata, ThemeProvenanceFile } from './theme/metadata.ts'
export { THEME_CONTRACT, type ThemeChange } from './theme/questions.ts'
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
