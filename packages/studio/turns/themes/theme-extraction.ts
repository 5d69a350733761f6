import type { ThemeCodebase, ThemeProposalSummary } from '@shared/studio/theme.ts'

/** The styles of a project's own design, from which a workspace's theme can be read. */
export interface ImportedTheme {
  setId: string
  setName: string
  files: { rel: string; content: string }[]
  /** Where the font files that they name lie. */
  fontsRoot?: string
}

/** Theme runs of one workspace: one at a time, each ending in the one pending proposal. */
export interface ThemeExtraction {
  listReferences(): ThemeCodebase[]
  extract(codebaseId: string): Promise<ThemeProposalSummary>
  extractFromImportedDesign(imported: ImportedTheme): Promise<ThemeProposalSummary>
  change(instruction: string): Promise<ThemeProposalSummary>
  /** Ends the run that is under way, if there is one; its call then fails. */
  stop(): void
}
