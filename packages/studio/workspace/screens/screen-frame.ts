import {
  type DevicePresentation,
  pageDevice,
  pageViewport,
  resolveDevicePresentation,
  wideDevicePresentation,
} from '@shared/studio/device-presentation.ts'
import type { Medium } from '@shared/studio/media.ts'
import type { WorkspacePage } from '@shared/studio/page.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import {
  isWideFrame,
  type ScreenViewport,
  viewportForMedium,
  viewportForScreen,
} from '@shared/studio/viewport.ts'
import type { PictureHeights } from '../../preview/preview.ts'
import { readWorkspacePages } from '../pages/page-manifest.ts'
import { isImportedPage, MAX_MEASURED_HEIGHT, screenWindow } from './screen-window.ts'

const pageOf = (sourcePath: string, pages: readonly WorkspacePage[]) =>
  pages.find(page => page.screens.includes(sourcePath))

/** The page's frame, else the one saved for the source or for another screen of its page, else the medium's. */
export function sourceViewport(
  sourcePath: string,
  pages: readonly WorkspacePage[],
  medium: Medium,
  existing: readonly WorkspaceScreen[],
): ScreenViewport {
  const page = pageOf(sourcePath, pages)
  const configured = pageViewport(page, sourcePath)
  if (configured) return configured
  const saved =
    existing.find(screen => screen.sourcePath === sourcePath) ??
    existing.find(screen => page?.screens.includes(screen.sourcePath))
  return saved ? viewportForScreen({ ...saved, ...screenWindow(saved) }) : viewportForMedium(medium)
}

/** What a preview of one source renders with; requested sizes are for this look only. */
export function workspacePreviewSettings(
  workspaceRoot: string,
  sourcePath: string,
  medium: Medium,
  existing: readonly WorkspaceScreen[],
  requested: { width?: number; height?: number } = {},
): {
  viewport: { width: number; height: number }
  whole?: PictureHeights
  device?: DevicePresentation
} {
  const pages = readWorkspacePages(workspaceRoot)
  const page = pageOf(sourcePath, pages)
  const frame = sourceViewport(sourcePath, pages, medium, existing)
  const viewport = { width: requested.width ?? frame.width, height: requested.height ?? frame.height }
  const device = isWideFrame(frame)
    ? wideDevicePresentation(pageDevice(page, sourcePath))
    : resolveDevicePresentation(sourcePath, viewport, page)
  // The founder sees an imported page in its whole length, unless a window is asked for.
  const isWhole =
    !requested.height && existing.some(screen => screen.sourcePath === sourcePath && isImportedPage(screen))
  return {
    viewport,
    ...(isWhole && { whole: { least: viewport.height, most: MAX_MEASURED_HEIGHT } }),
    ...(device && { device }),
  }
}

/** Heights grow with what previews measured and never shrink. */
export const applyWorkspacePreviewHeights = (
  screens: readonly WorkspaceScreen[],
  previewHeights: ReadonlyMap<string, number> | Readonly<Record<string, number>>,
): WorkspaceScreen[] => {
  const heights = previewHeights instanceof Map ? previewHeights : new Map(Object.entries(previewHeights))
  return screens.map(screen => {
    const measured = heights.get(screen.id)
    return Number.isFinite(measured) ? { ...screen, height: Math.max(screen.height, measured!) } : screen
  })
}
