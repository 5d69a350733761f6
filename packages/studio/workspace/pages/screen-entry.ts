import type { ScreenColorModes, WorkspacePageEntry } from '@shared/studio/project.ts'
import { screenPresentation, type WorkspaceScreen } from '@shared/studio/screen.ts'

/** How the canvas lists a screen: as it is now, under the name and at the place that the founder gave it. */
export function screenEntry(
  screen: WorkspaceScreen,
  colorModes: ScreenColorModes | undefined,
  { name, x, y }: Pick<WorkspaceScreen, 'name' | 'x' | 'y'>,
  { updatedAt, contentHash }: Pick<WorkspacePageEntry, 'updatedAt' | 'contentHash'> = {},
): WorkspacePageEntry {
  const { id, page, artboard, width, height } = screen
  const device = screenPresentation(screen)
  return {
    id,
    ...(updatedAt && { updatedAt }),
    ...(contentHash && { contentHash }),
    ...(page && { page }),
    ...(colorModes && { colorModes }),
    ...(device && { device }),
    ...(artboard && { artboard }),
    name,
    width,
    height,
    x,
    y,
    projectionKind: 'checkpoint-document',
  }
}
