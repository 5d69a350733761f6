/*
 * Rebuilds the screen list from the page manifest. Every screen that isn't an artboard first loses
 * its old page and device, then each page claims its screens by source path and gives them its
 * frame, device and board. What no page claims stays unpaged, so a page that is dropped from the
 * manifest leaves no trace on its former screens.
 */
import { pageDevice, pageViewport, wideDevicePresentation } from '@shared/studio/device-presentation.ts'
import type { WorkspacePage } from '@shared/studio/page.ts'
import { remapStudioBoard } from '@shared/studio/remap-board.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { isWideFrame } from '@shared/studio/viewport.ts'

/**
 * Gives screens their named page, frame and device: artboards first, which no page touches, then unpaged screens in
 * their order, then the pages' screens in flow order.
 */
export function applyWorkspacePages(
  screens: readonly WorkspaceScreen[],
  pages: readonly WorkspacePage[],
): WorkspaceScreen[] {
  const unpaged = new Map(
    screens.filter(screen => !screen.artboard).map(screen => [screen.sourcePath, withoutPage(screen)]),
  )
  // Taken before pages claim their screens, as a board needs the ids of screens that have already
  // left `unpaged`.
  const ids = new Map([...unpaged].map(([source, screen]) => [source, screen.id]))
  const paged = pages.flatMap(page =>
    page.screens.map(source => {
      const screen = unpaged.get(source)
      if (!screen) {
        const isCanvas = screens.some(({ artboard, sourcePath }) => artboard && sourcePath === source)
        const fault = isCanvas
          ? "can't list an imported canvas, which holds only its own artboards"
          : 'references a missing screen'
        throw new Error(`Page "${page.name}" ${fault}: ${source}`)
      }
      // A claimed screen leaves the map, so a source that is listed a second time fails as
      // missing.
      unpaged.delete(source)
      return placeOnPage(screen, page, ids)
    }),
  )
  return [...screens.filter(screen => screen.artboard), ...unpaged.values(), ...paged]
}

function withoutPage({ page: _page, device: _device, ...screen }: WorkspaceScreen): WorkspaceScreen {
  return isWideFrame(screen.viewport) ? { ...screen, device: { platform: 'none' } } : screen
}

function placeOnPage(
  { device: _device, ...screen }: WorkspaceScreen,
  page: WorkspacePage,
  ids: ReadonlyMap<string, string>,
): WorkspaceScreen {
  const { id, name, board } = page
  const frame = pageViewport(page, screen.sourcePath) ?? screen.viewport
  const chosen = pageDevice(page, screen.sourcePath)
  // Whether the frame is wide is judged after the page's viewport is applied, not by the screen's
  // old one.
  const device = isWideFrame(frame) ? wideDevicePresentation(chosen) : chosen
  // A height that a preview raised stays as long as the frame is the same.
  const isSameFrame =
    frame?.width === screen.width && frame.height === (screen.viewport?.height ?? screen.height)
  // With a viewport of 390 by 844 and a height raised to 1200, a page frame of 390 by 844 keeps
  // 1200, while one of 390 by 800 sets the height to 800.
  return {
    ...screen,
    ...(frame && {
      viewport: frame,
      width: frame.width,
      height: isSameFrame ? screen.height : frame.height,
    }),
    page: { id, name, ...(board && { board: remapStudioBoard(board, ids) }) },
    ...(device && { device }),
  }
}
