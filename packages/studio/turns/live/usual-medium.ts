import { MEDIA, type Medium, mediumForInstruction } from '@shared/studio/media.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { type ScreenViewport, viewportForScreen } from '@shared/studio/viewport.ts'
import type { WorkspaceSet } from '../../workspace/store/records.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'

export const mediumOfFrame = ({ platform, width, height }: ScreenViewport): Medium => ({
  ...MEDIA[platform],
  width,
  minHeight: height,
})

/** What new screens are made for: the frame of what is there, else what the founder's words ask for. */
export function usualMedium(
  store: WorkspaceStore,
  { id, screens }: WorkspaceSet,
  { open, instruction = '' }: { open?: WorkspaceScreen | undefined; instruction?: string } = {},
): Medium {
  const screen = open ?? screens[0]
  if (screen) return mediumOfFrame(viewportForScreen(screen))
  const said = store.readConversation(id).flatMap(({ role, content }) => (role === 'user' ? content : []))
  return mediumForInstruction(instruction, ...said.reverse())
}
