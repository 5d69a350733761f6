import type { ThemeProposalSummary } from '@shared/studio/theme.ts'
import type { ExecutePreview, PreviewDocumentInput, StudioHost } from '../../preview/preview.ts'
import { createThemeAuthority, type ThemeProposal } from '../../theme/authority.ts'
import { compileThemeRuntime } from '../../theme/runtime.ts'
import { StudioStore } from '../../theme/studio-store.ts'
import { exampleTheme } from '../../theme/testing/example-theme.ts'
import type { ThemeExtraction } from '../../theme-reading/theme-extraction.ts'
import { WorkspaceStore } from '../../workspace/store/workspace-store.ts'
import { temporaryFolder, writeFiles } from '../../workspace/testing/project.ts'
import { createStudioHandlers, type StudioHandlerDeps } from '../studio-handlers.ts'
import type { StudioWorkspace } from '../studio-workspace.ts'

/** One transparent pixel. */
export const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg=='

export const themeProposal = (id: string, accent?: string): ThemeProposal => {
  const { css, metadata } = exampleTheme([], accent)
  return { id, css, metadata, baseRevision: null, changes: [], unsourced: [], warnings: [], fontAssets: [] }
}

export interface StudioOptions
  extends Pick<StudioHost, 'dialogs'>,
    Partial<Pick<StudioHandlerDeps, 'runAuthor' | 'readyModel'>> {
  /** What a render comes to; all is well without it. */
  execute?(input: PreviewDocumentInput): Partial<Awaited<ReturnType<ExecutePreview>>>
}

const nobody: StudioHandlerDeps['runAuthor'] = async () => {
  throw new Error('There is no author in this test.')
}

/** The studio of a workspace in a folder of its own; renders and theme runs are in the test's hands. */
export const openStudio = (options?: StudioOptions) => openStudioIn(temporaryFolder(), options)

export function openStudioIn(
  root: string,
  { dialogs, execute, runAuthor = nobody, readyModel }: StudioOptions = {},
) {
  const workspaceStore = new WorkspaceStore(root)
  const studioStore = new StudioStore(root)
  let ids = 0
  const themeAuthority = createThemeAuthority({
    store: studioStore,
    now: () => '2026-12-01T10:00:00.000Z',
    randomId: () => String(++ids),
    relyOnStoredTheme: () => true,
  })
  const access = { isCurrent: true }
  const renders: PreviewDocumentInput[] = []
  const workspace: StudioWorkspace = {
    workspaceSlug: 'acme',
    isCurrent: () => access.isCurrent,
    workspaceStore,
    studioStore,
    themeAuthority,
    compileTheme: active => compileThemeRuntime(active, () => new Uint8Array()),
    host: {
      codebases: () => {
        throw new Error('No codebases here.')
      },
      resources: {
        canvasHarnessPath: 'resources/studio/quorvane-canvas.js',
        designTemplatesPath: 'resources/tessaloom/templates',
      },
      ...(dialogs && { dialogs }),
      async execute(input) {
        renders.push(input)
        const { document, sourcePath, viewport } = input
        return {
          ok: true,
          sourcePath,
          document,
          tokenErrors: [],
          domOutline: '',
          consoleErrors: [],
          assetErrors: [],
          metrics: { nodes: 1, width: viewport.width, height: viewport.height, loadMs: 1 },
          screenshot: PIXEL,
          screenshotHiDpi: PIXEL,
          ...execute?.(input),
        }
      },
    },
  }
  /** Theme runs that wait for the test to end them. */
  const runs: { end(proposal: ThemeProposal): void; fail(error: Error): void; asked: unknown }[] = []
  const run = (asked: unknown) =>
    new Promise<ThemeProposalSummary>((done, fail) =>
      runs.push({ asked, fail, end: proposal => done(themeAuthority.stageProposal(proposal)) }),
    )
  const extraction: ThemeExtraction = {
    listReferences: () => [],
    extract: run,
    extractFromImportedDesign: run,
    change: run,
    stop: () => runs.at(-1)?.fail(new Error('The run was stopped.')),
  }
  const studio = createStudioHandlers({
    workspace,
    extraction,
    runAuthor,
    ...(readyModel && { readyModel }),
  })

  return {
    studio,
    workspace,
    store: workspaceStore,
    access,
    renders,
    runs,
    extraction,
    /** A project with one checkpoint that holds these files. */
    async project(files: Record<string, string> = {}) {
      const { id } = workspaceStore.createSet('Shop', 'acme')
      const write = (files: Record<string, string>) => writeFiles(workspaceStore.workspacePath(id), files)
      write(files)
      workspaceStore.beginDraft(id, 'Design a shop')
      workspaceStore.markDraftRecoverable(id, 'test')
      const kept = await studio.keepDraft(id)
      if (!kept.ok) throw new Error(kept.error)
      return { id, write, set: () => workspaceStore.requireSet(id) }
    },
  }
}
