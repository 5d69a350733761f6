// Every imported page is one screen, a canvas page one for each artboard, side by side.
import { posix } from 'node:path'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { canvasScreens } from '../workspace/canvases/artboard-screens.ts'
import { type CanvasProbe, probeCanvas, registryHasArtboards } from '../workspace/canvases/registry.ts'
import { applyWorkspacePreviewHeights } from '../workspace/screens/screen-frame.ts'
import { DEFAULT_HEIGHT, MAX_MEASURED_HEIGHT } from '../workspace/screens/screen-window.ts'
import type { ExportContents } from './export-contents.ts'
import { screenStem } from './export-folder.ts'

export const PAGE_WIDTH = 1440
const PAGE_GAP = 40

/** Measured heights by screen id. */
export type MeasureHeights = (
  workspaceRoot: string,
  screens: WorkspaceScreen[],
) => Promise<ReadonlyMap<string, number> | Readonly<Record<string, number>>>

export async function layOutImportedScreens(
  workspaceRoot: string,
  { pages, state }: Pick<ExportContents, 'pages' | 'state'>,
  probe: CanvasProbe | undefined,
  warnings: string[],
): Promise<{ screens: WorkspaceScreen[]; canvases: number }> {
  const claimed = new Set<string>()
  const screens: WorkspaceScreen[] = []
  let cursor = 0
  let canvases = 0
  const place = (screen: WorkspaceScreen) => {
    screens.push({ ...screen, x: cursor })
    cursor += screen.width + PAGE_GAP
  }
  for (const [position, { fileName, canvas }] of pages.entries()) {
    const registry = canvas ? await probeCanvas(probe, workspaceRoot, fileName, state, warnings) : undefined
    if (registry && registryHasArtboards(registry)) {
      canvases++
      canvasScreens(fileName, registry, claimed).forEach(place)
    } else place(pageScreen(fileName, position, claimed))
  }
  return { screens, canvases }
}

function pageScreen(fileName: string, position: number, claimed: Set<string>): WorkspaceScreen {
  const preferred = `screen-${screenStem(fileName)}`
  let id = preferred
  for (let n = position; claimed.has(id); n++) id = `${preferred}-${n}`
  claimed.add(id)
  const { name } = posix.parse(fileName)
  return { id, name, sourcePath: fileName, x: 0, y: 0, width: PAGE_WIDTH, height: DEFAULT_HEIGHT }
}

export async function withMeasuredHeights(
  workspaceRoot: string,
  screens: WorkspaceScreen[],
  measure: MeasureHeights | undefined,
  warnings: string[],
): Promise<WorkspaceScreen[]> {
  const pages = screens.filter(screen => !screen.artboard)
  if (!measure || !pages.length) return screens
  try {
    const measured = await measure(workspaceRoot, pages)
    const heights = new Map(
      [...(measured instanceof Map ? measured : Object.entries(measured))].map(([id, height]) => [
        id,
        Math.min(height, MAX_MEASURED_HEIGHT),
      ]),
    )
    return applyWorkspacePreviewHeights(screens, heights)
  } catch (error) {
    const reason = (error instanceof Error && error.message) || 'unknown error'
    warnings.push(`Height measurement failed — frames default to 900px: ${reason}`)
    return screens
  }
}
