import { createPageOrganisation } from './canvas/page-organisation.ts'
import { createPageReader } from './canvas/read-page.ts'
import { createArtboardExport } from './leaving/artboard-export.ts'
import { type PreviewEvidence, prepareBuildHandoff } from './leaving/build-handoff.ts'
import { createDesignNotes } from './notes/design-notes.ts'
import { keepDraft } from './projects/keep-draft.ts'
import { createProjectOperations } from './projects/project-operations.ts'
import { readSnapshot } from './projects/snapshot.ts'
import type { StudioWorkspace } from './studio-workspace.ts'
import { createProjectThemes } from './themes/project-theme.ts'
import type { ThemeExtraction } from './themes/theme-extraction.ts'
import { createThemeOperations } from './themes/theme-operations.ts'

export type StudioHandlers = ReturnType<typeof createStudioHandlers>

export function createStudioHandlers(workspace: StudioWorkspace, extraction: ThemeExtraction) {
  const { workspaceStore: store } = workspace
  const { themeFor } = createProjectThemes(workspace)
  const {
    readImportedTheme: _,
    stop: stopThemes,
    isRunning,
    ...themes
  } = createThemeOperations(workspace, extraction)
  const evidence = new Map<string, PreviewEvidence>()

  return {
    ...themes,
    ...createProjectOperations(workspace),
    ...createPageOrganisation(store),
    ...createDesignNotes(workspace),
    snapshot: () => readSnapshot(workspace, themes.tokens()),
    readPage: createPageReader(store, themeFor),
    keepDraft: (projectId: string) => keepDraft(store, projectId),
    exportArtboard: createArtboardExport(workspace, themeFor),
    prepareBuildHandoff: (projectId: string, checkpoint: number) =>
      prepareBuildHandoff(store, projectId, checkpoint, evidence.get(projectId)),
    isBusy: isRunning,
    stop: stopThemes,
  }
}
