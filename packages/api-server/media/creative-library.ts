import { inWorkspace } from '../trpc.ts'
import { mediaOfKinds } from './media-of-kinds.ts'
import type { MediaRecord } from './records.ts'

/** Every image and video of the workspace, the newest first. */
export const listCreativeLibrary = inWorkspace.query(
  ({ ctx: { store, workspace } }): { assets: MediaRecord[] } => ({
    assets: mediaOfKinds(store, workspace.id, ['image', 'video']),
  }),
)
