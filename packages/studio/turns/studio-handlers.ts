// Every operation of one workspace's studio. The bridge and the design jobs share one such object.
import { STUDIO_DEFAULT_MODEL } from '@shared/studio/default-model.ts'
import type { Done } from '@shared/studio/generation.ts'
import type { ThemeExtraction } from '../theme-reading/theme-extraction.ts'
import { createPageOrganisation } from './canvas/page-organisation.ts'
import { createPageReader } from './canvas/read-page.ts'
import { createCanvasHarness } from './imports/canvas-harness.ts'
import { decomposeImport } from './imports/decompose-import.ts'
import { importDesign } from './imports/import-design.ts'
import { createArtboardExport } from './leaving/artboard-export.ts'
import { type PreviewEvidence, prepareBuildHandoff } from './leaving/build-handoff.ts'
import { createDesignNotes } from './notes/design-notes.ts'
import { keepDraft } from './projects/keep-draft.ts'
import { createProjectOperations } from './projects/project-operations.ts'
import { readSnapshot } from './projects/snapshot.ts'
import type { StudioWorkspace } from './studio-workspace.ts'
import { createProjectThemes } from './themes/project-theme.ts'
import { screensOffTheme } from './themes/screens-off-theme.ts'
import { createThemeOperations } from './themes/theme-operations.ts'
import type { Tell, TurnDeps } from './turn/turn.ts'
import { createTurns } from './turns.ts'

export type StudioHandlers = ReturnType<typeof createStudioHandlers>

export interface StudioHandlerDeps {
  workspace: StudioWorkspace
  extraction: ThemeExtraction
  runAuthor: TurnDeps['runAuthor']
  /** Who designs where nobody chose; the usual model without it. */
  readyModel?(): Promise<string>
}

const silently: Tell = () => {}

export function createStudioHandlers({
  extraction,
  readyModel = async () => STUDIO_DEFAULT_MODEL,
  runAuthor,
  workspace,
}: StudioHandlerDeps) {
  const { host, workspaceStore: store } = workspace
  const { themeFor, workspaceTheme } = createProjectThemes(workspace)
  const { isRunning, readImportedTheme, readProductTheme, stop, ...themes } = createThemeOperations(
    workspace,
    extraction,
  )
  const harness = createCanvasHarness(workspace)
  const evidence = new Map<string, PreviewEvidence>()
  const turns = createTurns({
    workspace,
    themeFor,
    runAuthor,
    readProductTheme,
    keepEvidence: (projectId, pictures) => void evidence.set(projectId, pictures),
  })

  let usual: Promise<string> | null = null
  /** While a turn writes, the window reads a snapshot after each file: too often to ask the agent tools again. */
  function usualModel() {
    if (!usual || !turns.isRunning()) usual = readyModel()
    return usual
  }

  return {
    ...themes,
    ...createProjectOperations(workspace),
    ...createPageOrganisation(store),
    ...createDesignNotes(workspace),
    generate: turns.generate,
    cancelGeneration: turns.cancelGeneration,
    snapshot: (projectId?: string | null) =>
      readSnapshot(workspace, themes.tokens(), usualModel, harness.refresh, projectId),
    readPage: createPageReader(store, themeFor),
    screensOffTheme: (projectId: string) => screensOffTheme(store, workspaceTheme, projectId),
    async keepDraft(projectId: string): Promise<Done> {
      const kept = await keepDraft(store, projectId)
      if (kept.ok) readProductTheme(projectId, silently)
      return kept
    },
    importDesign: (tell: Tell) =>
      importDesign(workspace, harness.read, imported => readImportedTheme(imported, tell)),
    decomposeImport: (projectId: string) => decomposeImport(store, projectId, harness.read, host.execute),
    exportArtboard: createArtboardExport(workspace, themeFor),
    prepareBuildHandoff: (projectId: string, checkpoint: number) =>
      prepareBuildHandoff(store, projectId, checkpoint, evidence.get(projectId)),

    isBusy: () => turns.isRunning() || isRunning(),
    /** Ends every turn and theme run, and resolves once they have settled. */
    async stop() {
      await Promise.all([turns.stop(), stop()])
    },
  }
}
