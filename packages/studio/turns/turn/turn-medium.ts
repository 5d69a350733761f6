import type { Medium } from '@shared/studio/media.ts'
import { isEmptyPageId, pageIdFromEmptyPageId } from '@shared/studio/screen.ts'
import type { ScreenViewport } from '@shared/studio/viewport.ts'
import type { WorkspaceSet } from '../../workspace/store/records.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'
import { acceptedPages } from '../canvas/page-organisation.ts'
import { mediumOfFrame, usualMedium } from '../live/usual-medium.ts'

/** What a turn's new screens are made for: the frame of what is open goes before all else. */
export function turnMedium(
  store: WorkspaceStore,
  set: WorkspaceSet,
  entryId: string | undefined,
  instruction: string,
): Medium {
  const frame = emptyPageViewport(store, set.id, entryId)
  const open = set.screens.find(({ id }) => id === entryId)
  return frame ? mediumOfFrame(frame) : usualMedium(store, set, { open, instruction })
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
