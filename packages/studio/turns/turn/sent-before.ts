// What the founder sent with earlier messages and a new turn still needs.
import type { StudioAttachment } from '@shared/studio/generation.ts'
import type { ConversationAttachment, ConversationMessage } from '@shared/studio/project.ts'
import type { StudioSelection } from '@shared/studio/selection.ts'
import { type AuthorDocument, safeDocumentName } from '../../author/index.ts'
import { sha256 } from '../../workspace/files/hashed.ts'
import { readConversationFile } from '../../workspace/store/conversation.ts'
import { decodeDataUrl, toDataUrl } from '../../workspace/store/data-url.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'

export interface SentFiles {
  images: StudioAttachment[]
  documents: AuthorDocument[]
}

type Kept = Pick<ConversationMessage, 'attachments' | 'documents'>

/** As far as they are still there. */
const filesOf = (
  store: WorkspaceStore,
  projectId: string,
  { attachments = [], documents = [] }: Kept,
): SentFiles => ({
  images: attachments.flatMap(file => {
    const bytes = readConversationFile(store, projectId, file)
    const { name, mediaType } = file
    return bytes ? [{ name, mediaType, dataUrl: toDataUrl(mediaType, bytes) }] : []
  }),
  documents: documents.flatMap(file => {
    const bytes = readConversationFile(store, projectId, file)
    return bytes ? [{ name: file.name, mediaType: file.mediaType, bytes }] : []
  }),
})

/** What was sent with the message that is tried again. */
export function sentWith(
  store: WorkspaceStore,
  projectId: string,
  messageId: string | undefined,
): SentFiles & { selections: StudioSelection[]; activeScreenId?: string | undefined } {
  const message = messageId && store.readConversation(projectId).find(({ id }) => id === messageId)
  if (!message) return { images: [], documents: [], selections: [] }
  const { activeScreenId, picked = [] } = message
  return { ...filesOf(store, projectId, message), selections: picked, activeScreenId }
}

/**
 * What came with words that were not carried out yet: the founder steers that turn, answers its questions, or says it
 * otherwise. The latest goes first, and keeps its name. `own` comes with the new message.
 */
export function sentWithOpenWords(store: WorkspaceStore, projectId: string, own: SentFiles): SentFiles {
  const contents = [
    ...own.images.flatMap(({ dataUrl }) => decodeDataUrl(dataUrl)?.bytes ?? []),
    ...own.documents.map(({ bytes }) => bytes),
  ]
  const given = new Set(contents.map(sha256))
  const once = (files: ConversationAttachment[] = []) =>
    files.filter(({ sha256 }) => !given.has(sha256) && given.add(sha256))
  const open = openWords(store.readConversation(projectId)).toReversed()
  const files = filesOf(store, projectId, {
    attachments: open.flatMap(message => once(message.attachments)),
    documents: open.flatMap(message => once(message.documents)),
  })
  const taken = new Set(own.documents.map(({ name }) => name.toLowerCase()))
  return {
    images: files.images,
    documents: files.documents.map(file => ({
      ...file,
      name: safeDocumentName(file.name, taken),
      isEarlier: true,
    })),
  }
}

/** The founder's messages since the designer last changed something for one. An initiative's are none of them. */
function openWords(conversation: readonly ConversationMessage[]): ConversationMessage[] {
  const open: ConversationMessage[] = []
  let answer: ConversationMessage | undefined
  for (const message of conversation.toReversed()) {
    if (message.role === 'assistant') {
      answer = message
      continue
    }
    if (!message.fromInitiative) {
      if (answer && !answer.failure && answer.receipt?.changedFiles.length) break
      open.unshift(message)
    }
    answer = undefined
  }
  return open
}
