import { MEDIA, type Medium, mediumForInstruction } from '@shared/studio/media.ts'
import { isEmptyPageId, pageIdFromEmptyPageId } from '@shared/studio/screen.ts'
import { type ScreenViewport, viewportForScreen } from '@shared/studio/viewport.ts'
import type { WorkspaceSet } from '../../workspace/store/records.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'
import { acceptedPages } from '../canvas/page-organisation.ts'

/** What new screens are made for: the frame of what is open, else of what is there, else what the words ask for. */
export function turnMedium(
  store: WorkspaceStore,
  { id, screens }: WorkspaceSet,
  entryId: string | undefined,
  instruction: string,
): Medium {
  const frame = emptyPageViewport(store, id, entryId) ?? savedViewport(screens, entryId)
  return frame
    ? { ...MEDIA[frame.platform], width: frame.width, minHeight: frame.height }
    : mediumForInstruction(instruction)
}

function emptyPageViewport(
  store: WorkspaceStore,
  projectId: string,
  entryId: string | undefined,
): ScreenViewport | undefined {
  if (entryId === undefined || !isEmptyPageId(entryId)) return undefined
  const pageId = pageIdFromEmptyPageId(entryId)
  return acceptedPages(store, projectId).find(page => page.id === pageId)?.viewport
}

function savedViewport(screens: WorkspaceSet['screens'], entryId: string | undefined) {
  const screen = screens.find(({ id }) => id === entryId) ?? screens[0]
  return screen && viewportForScreen(screen)
}
