import {
  inferAttachmentMediaType,
  isDocumentMediaType,
  isImageMediaType,
} from '@shared/studio/attachment-kinds.ts'
import type { StudioAttachment } from '@shared/studio/generation.ts'
import { decodeDataUrl, withMediaType } from '../../workspace/store/data-url.ts'
import type { AuthorDocument } from '../creator.ts'
import { safeDocumentName } from './document-name.ts'
import { docxToText } from './word-text.ts'

const MAX_DOCUMENT_BYTES = 20 * 1024 * 1024
const WORD = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document'

export interface PreparedAttachments {
  /** Checked when they are stored and when the author reads them. */
  images: StudioAttachment[]
  documents: AuthorDocument[]
  /** Names of what the author can't use. */
  rejected: string[]
}

/** Agent tools read no Word files, so these bring their text along as a second document. */
export function prepareAttachments(attachments: readonly StudioAttachment[]): PreparedAttachments {
  const prepared: PreparedAttachments = { images: [], documents: [], rejected: [] }
  const taken = new Set<string>()
  for (const attachment of attachments) {
    const mediaType = inferAttachmentMediaType(attachment.name, attachment.mediaType)
    if (mediaType && isImageMediaType(mediaType)) {
      const dataUrl = withMediaType(attachment.dataUrl, mediaType)
      prepared.images.push({ name: attachment.name, mediaType, dataUrl })
      continue
    }
    const bytes = decodeDataUrl(attachment.dataUrl)?.bytes
    if (
      !mediaType ||
      !isDocumentMediaType(mediaType) ||
      !bytes?.length ||
      bytes.length > MAX_DOCUMENT_BYTES
    ) {
      prepared.rejected.push(attachment.name)
      continue
    }
    const name = safeDocumentName(attachment.name, taken)
    prepared.documents.push({ name, mediaType, bytes })
    const text = mediaType === WORD ? docxToText(bytes, MAX_DOCUMENT_BYTES) : undefined
    if (text)
      prepared.documents.push({
        name: safeDocumentName(`${name}.md`, taken),
        mediaType: 'text/markdown',
        bytes: Buffer.from(`${text}\n`),
      })
  }
  return prepared
}
