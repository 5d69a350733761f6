// The theme panel, and the theme reads that imports and code projects start in the background.
import type { ThemeRunEvent } from '@shared/studio/generation.ts'
import type { ThemeSnapshot } from '@shared/studio/theme.ts'
import { codeImportThemeFiles } from '../../design-import/theme-files.ts'
import { redactedFailure } from '../../redaction/redact.ts'
import type { ActiveTheme } from '../../theme/metadata.ts'
import type { ImportedTheme, ThemeExtraction } from '../../theme-reading/theme-extraction.ts'
import type { StudioWorkspace } from '../studio-workspace.ts'

const BUSY = 'A theme run is already in progress'

type Tell = (event: ThemeRunEvent) => void

export function createThemeOperations(workspace: StudioWorkspace, extraction: ThemeExtraction) {
  const { themeAuthority: authority, workspaceStore } = workspace
  /** Settles with the last theme run that was asked for. */
  let lastRun: Promise<unknown> = Promise.resolve()
  let runs = 0
  let reads = 0
  let readError: string | null = null
  let failedImport: ImportedTheme | undefined
  let stopping = new AbortController()

  function running<T>(run: Promise<T>): Promise<T> {
    runs++
    lastRun = Promise.allSettled([lastRun, run]).then(() => runs--)
    return run
  }

  function storedTheme(): { theme: ActiveTheme | null; error: string | null } {
    try {
      return { theme: authority.active(), error: null }
    } catch (error) {
      return { theme: null, error: redactedFailure(error) }
    }
  }

  /** A theme that can't be read is told here, so that the rest of the studio still opens. */
  function snapshot(): ThemeSnapshot {
    const { theme, error } = storedTheme()
    return {
      revision: theme?.metadata.revision ?? null,
      source: theme?.metadata.source ?? null,
      fontFaces: theme?.metadata.fontFaces ?? [],
      proposal: authority.proposal(),
      codebases: extraction.listReferences(),
      run: { running: reads > 0, error: readError ?? error },
    }
  }

  async function forgetFailureAfter<T>(run: Promise<T>): Promise<T> {
    const proposal = await running(run)
    failedImport = undefined
    readError = null
    return proposal
  }

  async function read(imported: ImportedTheme): Promise<void> {
    const proposal = await extraction.extractFromImportedDesign(imported)
    // A workspace without a theme has no taste that this could overwrite.
    if (workspace.isCurrent() && !authority.active()) authority.applyProposal(proposal.id)
  }

  /** Waits for a theme run that is under way instead of being refused. */
  function readImportedTheme(imported: ImportedTheme, tell: Tell): void {
    reads++
    readError = null
    const { signal } = stopping
    const run = lastRun.then(() => {
      signal.throwIfAborted()
      return read(imported)
    })
    void running(run)
      .then(
        () => {
          failedImport = undefined
          readError = null
        },
        error => {
          failedImport = imported
          readError = redactedFailure(error)
        },
      )
      .then(() => {
        reads--
        tell({ type: 'theme-run', workspaceSlug: workspace.workspaceSlug })
      })
  }

  /** A product that was recreated from its code gives the workspace its first theme. */
  function readProductTheme(projectId: string, tell: Tell): void {
    const set = workspaceStore.requireSet(projectId)
    if (set.origin !== 'code' || storedTheme().theme) return
    const fontsRoot = workspaceStore.workspacePath(projectId)
    const files = codeImportThemeFiles(fontsRoot)
    if (files.length) readImportedTheme({ setId: set.id, setName: set.name, files, fontsRoot }, tell)
  }

  return {
    tokens: snapshot,
    readImportedTheme,
    readProductTheme,
    changeTheme: (instruction: string) => forgetFailureAfter(extraction.change(instruction)),
    extract: (codebaseId: string) => forgetFailureAfter(extraction.extract(codebaseId)),

    rereadImportedTheme(tell: Tell): ThemeSnapshot {
      if (reads > 0) throw new Error(BUSY)
      if (!failedImport) throw new Error('There is no imported theme to read again')
      readImportedTheme(failedImport, tell)
      return snapshot()
    },

    applyProposed(proposalId: string): ThemeSnapshot {
      authority.applyProposal(proposalId)
      return snapshot()
    },

    discardProposed(proposalId: string): ThemeSnapshot {
      authority.discardProposal(proposalId)
      return snapshot()
    },

    isRunning: () => runs > 0,

    /** Ends every theme run, also those that still wait; a read can be asked for again. */
    async stop() {
      stopping.abort(new Error('The theme read was stopped.'))
      stopping = new AbortController()
      extraction.stop()
      await lastRun
    },
  }
}
