import { existsSync, readFileSync } from 'node:fs'
import type { ImportResult } from '@shared/studio/generation.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { importDesignExport } from '../../design-import/import-design-export.ts'
import { createImportFetch } from '../../design-import/import-fetch.ts'
import { importedThemeSourceFiles } from '../../design-import/theme-files.ts'
import type { ExecutePreview } from '../../preview/preview.ts'
import { previewWorkspace } from '../../preview/preview-workspace.ts'
import {
  adoptNativeSourceProject,
  isNativeSourceProject,
} from '../../reference-context/adopt-native-project.ts'
import type { ImportedTheme } from '../../theme-reading/theme-extraction.ts'
import { openNext } from '../projects/open-next.ts'
import { refused, type StudioWorkspace } from '../studio-workspace.ts'
import { canvasProbe } from './probe-canvas-page.ts'

/** Makes a project of a folder that the founder chooses, and starts to read a theme from its styles. */
export async function importDesign(
  workspace: StudioWorkspace,
  harness: () => string,
  readTheme: (imported: ImportedTheme) => void,
): Promise<ImportResult> {
  const { host, studioStore, workspaceSlug, workspaceStore: store } = workspace
  if (!host.dialogs) throw new Error('File dialogs run on the Mac.')
  try {
    const sourceDir = await host.dialogs.importDirectory()
    if (sourceDir === null) return { ok: false, cancelled: true }
    if (isNativeSourceProject(sourceDir)) {
      const adopted = await adoptNativeSourceProject({
        store,
        sourceDir,
        workspaceSlug,
        name: 'Product interview',
        execute: host.execute,
      })
      // Later turns go on in the session that came along, which belongs to this model.
      studioStore.patchSettings({ model: adopted.modelId })
      const { id, name } = adopted.set
      return { ok: true, projectId: id, name, pages: adopted.screens.length, warnings: [], theme: 'none' }
    }
    const { set, name, screens, warnings } = await importDesignExport({
      store,
      workspaceSlug,
      sourceDir,
      fetch: createImportFetch(),
      harness: harness(),
      measure: (workspaceRoot, screens) => measuredHeights(workspaceRoot, screens, host.execute),
      probe: canvasProbe(host.execute),
    })
    const { id: projectId } = set
    const home = homePage(set.screens)
    if (home) openNext(workspace, projectId, home.id)
    const files = importedThemeSourceFiles(store.workspacePath(projectId))
    if (files.length) readTheme({ setId: projectId, setName: set.name, files })
    const rules = store.workspacePath(projectId, 'CLAUDE.md')
    return {
      ok: true,
      projectId,
      name,
      pages: screens,
      warnings,
      theme: files.length ? 'reading' : 'none',
      ...(existsSync(rules) && { designRulesMarkdown: readFileSync(rules, 'utf8') }),
    }
  } catch (error) {
    return refused(error)
  }
}

/** The page that a visitor of the site sees first; the list of its pages goes by their names. */
function homePage(screens: readonly WorkspaceScreen[]): WorkspaceScreen | undefined {
  const inFile = (name: RegExp) => screens.find(({ sourcePath }) => name.test(sourcePath))
  return inFile(/^index\.html?$/i) ?? inFile(/^home\.html?$/i)
}

/** Whole pages are long: one after another, so that an import never fills the memory. */
async function measuredHeights(
  workspaceRoot: string,
  screens: readonly WorkspaceScreen[],
  execute: ExecutePreview,
): Promise<Record<string, number>> {
  const heights: Record<string, number> = {}
  for (const { artboard, height, id, sourcePath, width } of screens) {
    if (artboard) continue
    const viewport = { width, height }
    const { metrics } = await previewWorkspace(
      { workspaceRoot, sourcePath, viewport, vision: false },
      execute,
    )
    heights[id] = metrics.height
  }
  return heights
}
