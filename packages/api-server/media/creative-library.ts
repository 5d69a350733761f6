import { inWorkspace } from '../trpc.ts'
import type { MediaRecord } from './records.ts'

/** Every image and video of the workspace, the newest first. */
export const listCreativeLibrary = inWorkspace.query(
  ({ ctx: { store, workspace } }): { assets: MediaRecord[] } => ({
    assets: store.all<MediaRecord>(
      `SELECT id, title, description, mime_type AS mimeType, created_at AS createdAt FROM media
       WHERE workspace_id = ? AND (mime_type LIKE 'image/%' OR mime_type LIKE 'video/%') ORDER BY rowid DESC`,
      workspace.id,
    ),
  }),
)
