import { layoutStudioBoard, type StudioBoardLayout } from '@shared/studio/board-layout.ts'
import type { CanvasHost } from '@shared/studio/canvas.ts'
import { resolveDevicePresentation } from '@shared/studio/device-presentation.ts'
import type { WorkspacePage } from '@shared/studio/page.ts'
import { screenDevice, type WorkspaceScreen } from '@shared/studio/screen.ts'
import { bundleWorkspaceEntry } from '../bundle/bundle-workspace-entry.ts'
import { deviceChromeMetrics } from '../chrome/device-chrome.ts'
import { insertAt, scanTags } from '../html/tags.ts'
import { readWorkspacePages } from '../workspace/pages/page-manifest.ts'
import { projectionDocumentForCanvas } from '../workspace/projections/marked-base.ts'
import { bundlePageEntry, type PlacedScreen } from './bundle-page-entry.ts'
import { canvasFileOf, pageDocumentGroups } from './page-groups.ts'
import { pageBridgeAssets } from './page-style.ts'

export interface PageDocumentsInput {
  workspaceRoot: string
  projectId: string
  stampSource?: boolean
  items: { screen: WorkspaceScreen; preview: { document: string } }[]
}

type Layout = StudioBoardLayout<WorkspaceScreen>
/** A screen at its place on the page, not on the canvas. */
type PlacedRecord = Layout['screens'][number]

export async function buildPageDocuments(
  input: PageDocumentsInput,
  bundle: typeof bundleWorkspaceEntry = bundleWorkspaceEntry,
): Promise<Record<string, string>> {
  const pages = readWorkspacePages(input.workspaceRoot)
  const documents: Record<string, string> = {}
  for (const group of pageDocumentGroups(input.items.map(item => item.screen))) {
    const layout = layoutStudioBoard(group.screens, group.board)
    const places = new Map(layout.screens.map(screen => [screen.id, screen]))
    const placed = group.screens.flatMap(screen => places.get(screen.id) ?? [])
    const canvasFile = canvasFileOf(group)
    documents[group.key] = canvasFile
      ? await canvasPage(input, canvasFile, layout, placed, bundle)
      : await screensPage(input, layout, placed, pages)
  }
  return documents
}

async function canvasPage(
  { workspaceRoot, projectId }: PageDocumentsInput,
  sourcePath: string,
  layout: Layout,
  placed: PlacedRecord[],
  bundle: typeof bundleWorkspaceEntry,
): Promise<string> {
  const board = placed.flatMap((screen): CanvasHost[] => {
    const { id, artboard, x, y, width, height } = screen
    const chrome = deviceChromeMetrics(screenDevice(screen), screen) ?? null
    return artboard
      ? [{ id, section: artboard.section, artboard: artboard.id, x, y, width, height, chrome }]
      : []
  })
  const { document } = await bundle({ workspaceRoot, sourcePath, canvasMode: { board } })
  return composeCanvasPage(projectionDocumentForCanvas(document, projectId, sourcePath), layout)
}

async function screensPage(
  { workspaceRoot, projectId, stampSource, items }: PageDocumentsInput,
  { width, height }: Layout,
  placed: PlacedRecord[],
  pages: WorkspacePage[],
): Promise<string> {
  const previews = new Map(items.map(({ screen, preview }) => [screen.id, preview]))
  const screens = placed.flatMap((screen): PlacedScreen[] => {
    const preview = previews.get(screen.id)
    if (!preview) return []
    const { id, name, sourcePath, x, y, width, height } = screen
    const page = pages.find(page => page.screens.includes(sourcePath))
    return [
      {
        ...{ id, name, sourcePath, x, y, width, height },
        device: screen.device ?? resolveDevicePresentation(sourcePath, screen, page),
        tabTitle: page?.name,
        document: rebased(preview.document, projectId, sourcePath) ?? preview.document,
      },
    ]
  })
  const page = await bundlePageEntry({ workspaceRoot, stampSource, layout: { width, height }, screens })
  return page.document
}

/** Makes the page of an imported canvas, whose own script draws the hosts, one that the studio can show. */
export function composeCanvasPage(document: string, layout: { width: number; height: number }): string {
  const size = `<style data-quorvane-page-size>body{width:${Math.ceil(layout.width)}px;height:${Math.ceil(layout.height)}px}</style>`
  const tags = [...scanTags(document)]
  const place = (kind: 'start' | 'end', name: string) =>
    tags.find(tag => tag.kind === kind && tag.name === name)
  const bodyEnd = place('end', 'body')?.start ?? document.length
  const styleAt = place('end', 'head')?.start ?? place('start', 'body')?.end ?? 0
  return insertAt(insertAt(document, bodyEnd, pageBridgeAssets()), Math.min(styleAt, bodyEnd), size)
}

/** Nothing for a document without its one marked base. */
export function rebased(document: string, projectId: string, sourcePath: string): string | undefined {
  try {
    return projectionDocumentForCanvas(document, projectId, sourcePath)
  } catch {
    return undefined
  }
}
