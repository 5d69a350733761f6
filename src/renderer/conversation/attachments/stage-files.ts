import { isDocument, isImageFile, isTurnImage } from './file-kinds.ts'

/** A file that waits in a composer for the next message. */
export interface StagedAttachment {
  file: File
  /** Temporary address of its bytes, released when the file leaves the composer. */
  url: string
  image: boolean
}

const MIB = 1024 ** 2
export const MAX_IMAGE_BYTES = 5 * MIB
export const MAX_DOCUMENT_BYTES = 20 * MIB
export const MAX_TOTAL_BYTES = 50 * MIB
export const MAX_ATTACHMENTS = 18
export const MAX_IMAGES = 12
export const MAX_DOCUMENTS = 6

/** Why a file can't join those that are staged, or null. */
function refusal(staged: readonly StagedAttachment[], file: File, allowDocuments: boolean): string | null {
  const image = isImageFile(file)
  if (image && allowDocuments && !isTurnImage(file)) return 'unsupported image format.'
  if (!image && !isDocument(file)) return 'unsupported file type.'
  if (image && file.size > MAX_IMAGE_BYTES) return 'image exceeds 5 MiB.'
  if (!image && file.size > MAX_DOCUMENT_BYTES) return 'file exceeds 20 MiB.'

  const most = allowDocuments ? MAX_ATTACHMENTS : MAX_IMAGES
  if (staged.length >= most) return `at most ${most} attachments per message.`
  const ofKind = image ? MAX_IMAGES : MAX_DOCUMENTS
  if (staged.filter(one => one.image === image).length >= ofKind)
    return `at most ${ofKind} ${image ? 'images' : 'files'} per message.`

  const bytes = staged.reduce((sum, one) => sum + one.file.size, file.size)
  return bytes > MAX_TOTAL_BYTES ? 'attachments exceed 50 MiB total.' : null
}

/** Adds what may be added, one file after the other; each refused one has a line that says why. */
export function stageFiles(
  staged: readonly StagedAttachment[],
  files: readonly File[],
  allowDocuments: boolean,
  addressOf: (file: File) => string,
): { shots: StagedAttachment[]; errors: string[] } {
  const shots = [...staged]
  const errors: string[] = []
  for (const file of files) {
    if (!allowDocuments && !isImageFile(file)) continue
    const reason = refusal(shots, file, allowDocuments)
    if (reason) errors.push(`${file.name}: ${reason}`)
    else shots.push({ file, url: addressOf(file), image: isImageFile(file) })
  }
  return { shots, errors }
}
