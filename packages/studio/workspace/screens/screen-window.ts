import type { WorkspaceScreen } from '@shared/studio/screen.ts'

/** The window of an imported page, which names none. */
export const DEFAULT_HEIGHT = 900
export const MAX_MEASURED_HEIGHT = 16000

export const isImportedPage = ({ artboard, sourcePath }: WorkspaceScreen) =>
  !artboard && !sourcePath.startsWith('screens/')

/** What a screen is laid out in. Its own height is that of its content, which may be many windows long. */
export function screenWindow(screen: WorkspaceScreen): { width: number; height: number } {
  const { height, viewport, width } = screen
  return {
    width,
    height: Math.min(height, viewport?.height ?? (isImportedPage(screen) ? DEFAULT_HEIGHT : height)),
  }
}
