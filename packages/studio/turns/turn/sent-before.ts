import type { StudioAttachment } from '@shared/studio/generation.ts'
import type { StudioSelection } from '@shared/studio/selection.ts'
import type { AuthorDocument } from '../../author/index.ts'
import { readConversationFile } from '../../workspace/store/conversation.ts'
import { toDataUrl } from '../../workspace/store/data-url.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'

interface Sent {
  images: StudioAttachment[]
  documents: AuthorDocument[]
  selections: StudioSelection[]
}

/** What was sent with a founder's message, as far as it is still there. */
export function sentWith(store: WorkspaceStore, projectId: string, messageId: string | undefined): Sent {
  const message = messageId && store.readConversation(projectId).find(({ id }) => id === messageId)
  if (!message) return { images: [], documents: [], selections: [] }
  const { attachments = [], documents = [], picked = [] } = message
  return {
    images: attachments.flatMap(file => {
      const bytes = readConversationFile(store, projectId, file)
      const { name, mediaType } = file
      return bytes ? [{ name, mediaType, dataUrl: toDataUrl(mediaType, bytes) }] : []
    }),
    documents: documents.flatMap(file => {
      const bytes = readConversationFile(store, projectId, file)
      return bytes ? [{ name: file.name, mediaType: file.mediaType, bytes }] : []
    }),
    selections: picked,
  }
}
