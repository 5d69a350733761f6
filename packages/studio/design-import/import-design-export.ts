// Turns a folder exported from an outside design tool into a project that runs from its own files alone.
import { mkdirSync, writeFileSync } from 'node:fs'
import { basename, dirname } from 'node:path'
import { checkpointDocumentsForScreens } from '../page-document/checkpoint-documents.ts'
import { HARNESS_SCRIPT_PATH } from '../workspace/canvases/canvas-mode.ts'
import type { CanvasProbe } from '../workspace/canvases/registry.ts'
import { commitWorkspace } from '../workspace/checkpoints/commit.ts'
import type { WorkspaceSet } from '../workspace/store/records.ts'
import type { WorkspaceStore } from '../workspace/store/workspace-store.ts'
import { importedDesignBrief } from './brief.ts'
import { type ExportContents, readExport } from './export-contents.ts'
import { cleanImportName, ExportFolder } from './export-folder.ts'
import { layOutImportedScreens, type MeasureHeights, withMeasuredHeights } from './imported-screens.ts'
import { optimizeOversizedRaster } from './raster.ts'
import type { FontFetcher } from './web-fonts.ts'

export interface DesignImport {
  store: WorkspaceStore
  workspaceSlug: string
  sourceDir: string
  /** The folder's name when absent. */
  name?: string
  /** Without it pages fall back to system fonts. */
  fetch?: FontFetcher
  measure?: MeasureHeights
  /** The text of the shipped canvas harness, which a canvas page needs. */
  harness?: string
  probe?: CanvasProbe
  optimizeRaster?: typeof optimizeOversizedRaster
}

export interface DesignImportResult {
  set: WorkspaceSet
  /** The export's own, which its project shares with no other. */
  name: string
  screens: number
  /** Canvas pages that were read into artboards. */
  canvases: number
  copiedFiles: number
  copiedBytes: number
  warnings: string[]
}

export async function importDesignExport(input: DesignImport): Promise<DesignImportResult> {
  const { store, workspaceSlug, optimizeRaster = optimizeOversizedRaster } = input
  const folder = new ExportFolder(input.sourceDir)
  const warnings: string[] = []
  const contents = await readExport(folder, { ...input, optimizeRaster }, warnings)

  const source = basename(folder.root)
  const name = cleanImportName(input.name ?? source)
  const taken = new Set(store.listSets(workspaceSlug).map(set => set.name))
  let free = name
  for (let n = 2; taken.has(free); n++) free = `${name} ${n}`
  return store.createFilledSet(free, workspaceSlug, { origin: 'import' }, async id => {
    writeContents(store, id, contents, input.harness)
    const workspaceRoot = store.workspacePath(id)
    writeFileSync(store.workspacePath(id, 'DESIGN.md'), importedDesignBrief({ workspaceRoot, setName: name }))

    const layout = await layOutImportedScreens(workspaceRoot, contents, input.probe, warnings)
    const screens = await withMeasuredHeights(workspaceRoot, layout.screens, input.measure, warnings)
    const { failures, ...documents } = await checkpointDocumentsForScreens({
      workspaceRoot,
      projectId: id,
      screens,
    })
    for (const { message } of failures?.values() ?? []) warnings.push(message)
    const counts = {
      canvases: layout.canvases,
      copiedFiles: contents.files.length,
      copiedBytes: contents.bytes,
    }
    const pages = contents.pages.map(page => page.fileName)
    commitWorkspace(store, id, {
      instruction: `Imported Claude Design export: ${name}`,
      receipt: JSON.stringify({
        schemaVersion: 1,
        kind: 'design-import',
        source,
        pages,
        ...counts,
        warnings,
      }),
      reviewStatus: 'unreviewed',
      screens,
      ...documents,
    })
    return { set: store.requireSet(id), name, screens: screens.length, ...counts, warnings }
  })
}

function writeContents(
  store: WorkspaceStore,
  setId: string,
  { pages, texts, files }: ExportContents,
  harness: string | undefined,
): void {
  const write = (path: string, contents: string | Uint8Array) => {
    const file = store.workspacePath(setId, path)
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, contents)
  }
  for (const [path, contents] of texts) write(path, contents)
  if (pages.some(page => page.canvas)) {
    if (harness === undefined) throw new Error('The Quorvane canvas harness is unavailable')
    write(HARNESS_SCRIPT_PATH, harness)
  }
  for (const { place, read } of files) write(place, read())
}
