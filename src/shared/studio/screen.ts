import type { StudioBoard } from './board.ts'
import { type DevicePresentation, resolveDevicePresentation } from './device-presentation.ts'
import type { ScreenViewport } from './viewport.ts'

/** One screen of a project. */
export interface WorkspaceScreen {
  id: string
  name: string
  /** Relative to the working tree, with forward slashes. */
  sourcePath: string
  /** Place on the canvas and frame size, in pixels. */
  x: number
  y: number
  width: number
  height: number
  page?: ScreenPage
  artboard?: ScreenArtboard
  viewport?: ScreenViewport
  device?: DevicePresentation
}

/** The named page that a screen belongs to; its board refers to screens by id. */
export interface ScreenPage {
  id: string
  name: string
  board?: StudioBoard
}

/** The part of an imported canvas page that a screen renders. */
export interface ScreenArtboard {
  section: string
  id: string
}

/** An artboard paints its own status bar and frame. */
export const screenDevice = (screen: WorkspaceScreen): DevicePresentation | undefined =>
  screen.artboard ? undefined : screen.device

/** The chrome that the canvas draws around a screen, if any. */
export function screenPresentation(screen: WorkspaceScreen): DevicePresentation | undefined {
  const chosen = screenDevice(screen)
  return resolveDevicePresentation(screen.sourcePath, screen, chosen && { device: chosen })
}

// A named page without screens is selected under an id that no screen can have.
const EMPTY_PAGE_ID_PREFIX = 'page:'

export const emptyPageId = (pageId: string): string => `${EMPTY_PAGE_ID_PREFIX}${pageId}`
export const isEmptyPageId = (id: string): boolean => id.startsWith(EMPTY_PAGE_ID_PREFIX)
export const pageIdFromEmptyPageId = (id: string): string => id.slice(EMPTY_PAGE_ID_PREFIX.length)
