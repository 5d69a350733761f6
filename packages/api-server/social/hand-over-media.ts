import { open } from 'node:fs/promises'
import { join } from 'node:path'
import { askOnce } from '../integrations/tool-server/ask-once.ts'
import type { ToolServer } from '../integrations/tool-server/connect.ts'
import type { SocialTools } from '../integrations/tool-server/social-tools.ts'
import { uploadFolder } from '../media/uploads.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'

/** Servers take requests of a few megabytes, and Base64 makes a third more of it. */
const PIECE = 1024 ** 2

/** Gives the files of a post to the server that will publish it. Nobody sees them by that. */
export async function handOverMedia(
  store: Store,
  workspaceId: string,
  server: ToolServer,
  { takeMedia }: SocialTools,
  media: readonly { mediaId: string }[],
): Promise<string[]> {
  if (media.length && !takeMedia)
    throw new Refusal('PRECONDITION_FAILED', 'The tool server publishes no images or videos.')
  for (const { mediaId } of media) {
    const row = store.get<{ storage_key: string; mime_type: string; title: string }>(
      'SELECT * FROM media WHERE id = ? AND workspace_id = ?',
      mediaId,
      workspaceId,
    )
    const file =
      row && (await open(join(uploadFolder(store, workspaceId), row.storage_key)).catch(() => null))
    if (!file) throw new Refusal('NOT_FOUND', 'A file of this post is missing, so nothing was published.')
    try {
      const { size } = await file.stat()
      const piece = Buffer.alloc(PIECE)
      for (let at = 0; at < size; ) {
        const { bytesRead } = await file.read(piece, 0, PIECE, at)
        const data = piece.toString('base64', 0, bytesRead)
        const given = { media: mediaId, mimeType: row.mime_type, size, at, data }
        const reply = bytesRead ? await askOnce(server, takeMedia!, given, `${mediaId}:${at}`) : null
        if (!reply || reply.status === 'rejected')
          throw new Refusal(
            'BAD_REQUEST',
            `The tool server did not take “${row.title}”, so nothing was published.`,
          )
        at += bytesRead
      }
    } finally {
      await file.close()
    }
  }
  return media.map(({ mediaId }) => mediaId)
}
