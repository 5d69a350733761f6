/*
 * Turns bytes that were uploaded earlier into a media record that the library can show. The client
 * first sends the file to /upload, then passes the storage key here, and the record takes over
 * what was noted at the upload. Checking, inserting and announcing the change happen within one
 * write.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { notFound } from '../refusal.ts'
import { once, requestId } from '../store/once.ts'
import { fieldOf } from '../store/record-id.ts'
import type { Store, Touch } from '../store/store.ts'
import { inWorkspace } from '../trpc.ts'
import type { MediaRecord } from './records.ts'

/** Makes a file that was sent to /upload a record of the workspace; inside a write. */
export function registerUpload(
  store: Store,
  touch: Touch,
  workspaceId: string,
  {
    title,
    storageKey,
    description = null,
  }: { title: string; storageKey: string; description?: string | null },
): MediaRecord {
  // The key has to belong to this very workspace: one from elsewhere is treated like an unknown
  // one and throws before anything is inserted.
  const upload = store.get<{ mime_type: string }>(
    'SELECT mime_type FROM uploads WHERE key = ? AND workspace_id = ?',
    storageKey,
    workspaceId,
  )
  if (!upload) throw notFound('file')
  const id = randomUUID()
  const createdAt = store.now().toISOString()
  // The type was settled when the bytes came in; a client's word cannot change it.
  const mimeType = upload.mime_type
  store.insert('media', {
    id,
    workspace_id: workspaceId,
    storage_key: storageKey,
    title,
    description: description ?? undefined,
    mime_type: mimeType,
    created_at: createdAt,
  })
  touch({ workspaceId, entity: 'video' })
  // Built from the values just inserted, so the record isn't read back.
  return { id, title, description, mimeType, createdAt }
}

/**
 * The client must send a mimeType, but registerUpload doesn't read it and the answer may name
 * another type.
 */
export const uploadMedia = inWorkspace
  .input(
    z.object({
      title: z.string().trim().min(1).max(300),
      storageKey: fieldOf('uploads.key'),
      mimeType: z.string(),
      requestId,
    }),
  )
  .mutation(
    ({ ctx: { store, workspace }, input }): MediaRecord =>
      store.write(touch =>
        once(store, workspace.id, 'uploadMedia', input, () =>
          registerUpload(store, touch, workspace.id, input),
        ),
      ),
  )
