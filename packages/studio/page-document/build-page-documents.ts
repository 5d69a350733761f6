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
import { screenWindow } from '../workspace/screens/screen-window.ts'
import { bundlePageEntry, PAGE_ENTRY, type PlacedScreen } from './bundle-page-entry.ts'
import { canvasFileOf, type PageDocumentGroup, pageDocumentGroups } from './page-groups.ts'
import { pageBridgeAssets } from './page-style.ts'

export interface PageDocumentsInput {
  workspaceRoot: string
  projectId: string
  stampSource?: boolean
  /** The document of one screen, for a page that has to show it in a frame. */
  documentOf(screen: WorkspaceScreen): string | Promise<string>
  /** While the designer writes: the accepted one of a screen that may only lack its next file; none for a new screen. */
  acceptedOf?: ((screen: WorkspaceScreen) => string | undefined) | undefined
}

type Layout = StudioBoardLayout<WorkspaceScreen>
/** A screen at its place on the page, not on the canvas. */
type PlacedRecord = Layout['screens'][number]

/** By page key, as far as they can be built. */
export async function buildPageDocuments(
  input: PageDocumentsInput,
  screens: readonly WorkspaceScreen[],
): Promise<Record<string, string>> {
  const documents: Record<string, string> = {}
  for (const group of pageDocumentGroups(screens)) {
    const document = await buildPageDocument(input, group).catch(() => undefined)
    if (document !== undefined) documents[group.key] = document
  }
  return documents
}

export async function buildPageDocument(
  input: PageDocumentsInput,
  group: PageDocumentGroup,
): Promise<string> {
  const layout = layoutStudioBoard(group.screens, group.board)
  const places = new Map(layout.screens.map(screen => [screen.id, screen]))
  const placed = group.screens.flatMap(screen => places.get(screen.id) ?? [])
  const canvasFile = canvasFileOf(group)
  const document = canvasFile
    ? await canvasPage(input, canvasFile, layout, placed)
    : await screensPage(input, layout, placed, readWorkspacePages(input.workspaceRoot))
  return projectionDocumentForCanvas(document, input.projectId, PAGE_ENTRY)
}

async function canvasPage(
  { workspaceRoot, projectId }: PageDocumentsInput,
  sourcePath: string,
  layout: Layout,
  placed: PlacedRecord[],
): Promise<string> {
  const board = placed.flatMap((screen): CanvasHost[] => {
    const { id, artboard, x, y, width, height } = screen
    const chrome = deviceChromeMetrics(screenDevice(screen), screen) ?? null
    return artboard
      ? [{ id, section: artboard.section, artboard: artboard.id, x, y, width, height, chrome }]
      : []
  })
  const { document } = await bundleWorkspaceEntry({ workspaceRoot, sourcePath, canvasMode: { board } })
  return composeCanvasPage(projectionDocumentForCanvas(document, projectId, sourcePath), layout)
}

async function screensPage(
  { workspaceRoot, projectId, stampSource, documentOf, acceptedOf }: PageDocumentsInput,
  { width, height }: Layout,
  placed: PlacedRecord[],
  pages: WorkspacePage[],
): Promise<string> {
  const screens = placed.map((screen): PlacedScreen => {
    const { id, name, sourcePath, x, y, width, height } = screen
    const page = pages.find(page => page.screens.includes(sourcePath))
    return {
      ...{ id, name, sourcePath, x, y, width, height },
      windowHeight: screenWindow(screen).height,
      device: screen.device ?? resolveDevicePresentation(sourcePath, screen, page),
      tabTitle: page?.name,
      document: async () => {
        const document = await documentOf(screen)
        return rebased(document, projectId, sourcePath) ?? document
      },
      accepted: acceptedOf && (() => acceptedOf(screen)),
    }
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
function rebased(document: string, projectId: string, sourcePath: string): string | undefined {
  try {
    return projectionDocumentForCanvas(document, projectId, sourcePath)
  } catch {
    return undefined
  }
}
