/*
 * Gives the founder the library of a workspace in one query, lets an uploaded file be registered
 * as a reference, and links a file to a conversation. The query only reads, and the workspace
 * counts as connected while at least one of its connections wasn't refused at the last check. Both
 * mutations work inside `store.write` and hand its `touch` on to what they call. Registering also
 * goes through `once` with the caller's request id.
 */
import { REFERENCE_TYPES, WRONG_REFERENCE } from '@quorvane/operating-contracts'
import { z } from 'zod'
import { findConversationIn } from '../conversations/conversation.ts'
import { falConnections } from '../integrations/fal-connection.ts'
import { mediaOfKinds } from '../media/media-of-kinds.ts'
import type { MediaRecord } from '../media/records.ts'
import { registerUpload } from '../media/upload-media.ts'
import { notFound, Refusal } from '../refusal.ts'
import { once, requestId } from '../store/once.ts'
import { fieldOf, idOf } from '../store/record-id.ts'
import { inWorkspace } from '../trpc.ts'
import { generationsOf } from './generation.ts'
import { linkAsset } from './link-asset.ts'
import { MODELS } from './models.ts'
import type { CreativeLibrary } from './records.ts'

/** Every image, video and recording of the workspace, and every paid video that was asked for; the newest first. */
export const listCreativeLibrary = inWorkspace.query(
  ({ ctx: { store, workspace } }): CreativeLibrary => ({
    connected: falConnections(store, workspace.id).some(({ metadata }) => !metadata.lastCheck.refused),
    models: MODELS,
    assets: mediaOfKinds(store, workspace.id, ['image', 'video', 'audio']),
    generations: generationsOf(store, workspace.id),
  }),
)

export const registerCreativeReference = inWorkspace
  .input(
    z.object({
      title: z.string().trim().min(1).max(160),
      storageKey: fieldOf('uploads.key'),
      mimeType: z.string(),
      requestId,
    }),
  )
  .mutation(({ ctx: { store, workspace }, input }): { id: string } =>
    store.write(touch =>
      once(store, workspace.id, 'registerCreativeReference', input, () => {
        const media = registerUpload(store, touch, workspace.id, input)
        // The type is read off the registered record, not off the input, so this can only come
        // after `registerUpload`.
        if (!REFERENCE_TYPES.includes(media.mimeType)) throw new Refusal('BAD_REQUEST', WRONG_REFERENCE)
        return { id: media.id }
      }),
    ),
  )

export const linkCreativeAsset = inWorkspace
  .input(z.object({ mediaId: idOf('media'), missionId: idOf('conversations') }))
  .mutation(({ ctx: { store, workspace }, input: { mediaId, missionId } }): void =>
    store.write(touch => {
      // The id of a file in another workspace finds no row here, and so ends in the same refusal
      // as an id that doesn't exist.
      const media = store.get<Pick<MediaRecord, 'id' | 'title' | 'mimeType'>>(
        'SELECT id, title, mime_type AS mimeType FROM media WHERE id = ? AND workspace_id = ?',
        mediaId,
        workspace.id,
      )
      if (!media) throw notFound('file')
      linkAsset(store, touch, findConversationIn(store, workspace, missionId), media)
    }),
  )
