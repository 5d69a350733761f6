// Files for a design turn. They travel inside the request, so that their content is held here in memory.
import {
  ATTACHMENT_KINDS_SENTENCE,
  inferAttachmentMediaType,
  isImageMediaType,
} from '@shared/studio/attachment-kinds.ts'
import type { StudioAttachment } from '@shared/studio/generation.ts'

const MB = 1024 * 1024
const LIMITS = {
  image: { bytes: 8 * MB, size: '8 MB', count: 12, words: 'images' },
  document: { bytes: 20 * MB, size: '20 MB', count: 6, words: 'documents' },
}

type Held = Pick<StudioAttachment, 'mediaType'>

export function attachmentProblem(
  { name, size }: Pick<File, 'name' | 'size'>,
  mediaType: string | undefined,
  pending: readonly Held[],
): string | null {
  if (!mediaType)
    return `${name || 'That file'} is not a supported attachment. Attach ${ATTACHMENT_KINDS_SENTENCE}.`
  const isImage = isImageMediaType(mediaType)
  const limit = isImage ? LIMITS.image : LIMITS.document
  if (size > limit.bytes) return `${name || 'That file'} is larger than ${limit.size}.`
  const held = pending.filter(other => isImageMediaType(other.mediaType) === isImage).length
  return held >= limit.count ? `Up to ${limit.count} ${limit.words} per message.` : null
}

export const attachmentFromFile = (file: File, mediaType: string) =>
  new Promise<StudioAttachment>((resolve, reject) => {
    const name = file.name || (isImageMediaType(mediaType) ? 'Pasted image' : 'Pasted file')
    const reader = new FileReader()
    reader.onload = () => resolve({ name, mediaType, dataUrl: String(reader.result) })
    reader.onerror = () => reject(new Error(`Could not read ${name}`))
    // The address names the type that was decided, not the one that the file claims.
    reader.readAsDataURL(new Blob([file], { type: mediaType }))
  })

/** Two batches may have been read at once, each of which alone had room. */
export function joinFiles(held: readonly StudioAttachment[], added: readonly StudioAttachment[]) {
  const attachments = [...held]
  const problems = new Set<string>()
  for (const file of added) {
    const problem = attachmentProblem({ name: file.name, size: 0 }, file.mediaType, attachments)
    if (problem) problems.add(problem)
    else attachments.push(file)
  }
  return { attachments, problem: [...problems].join(' ') || null }
}

/** What of a batch may travel with those already held, and a sentence for each file that may not. */
export async function takeFiles(
  files: readonly File[],
  held: readonly Held[],
): Promise<{ added: StudioAttachment[]; problem: string | null }> {
  const counted = [...held]
  const problems: string[] = []
  const accepted: { file: File; mediaType: string }[] = []
  for (const file of files) {
    const mediaType = inferAttachmentMediaType(file.name, file.type)
    const problem = attachmentProblem(file, mediaType, counted)
    if (problem || !mediaType) problems.push(problem ?? '')
    else {
      accepted.push({ file, mediaType })
      counted.push({ mediaType })
    }
  }
  try {
    const added = await Promise.all(
      accepted.map(({ file, mediaType }) => attachmentFromFile(file, mediaType)),
    )
    return { added, problem: problems.join(' ') || null }
  } catch (error) {
    return { added: [], problem: (error as Error).message }
  }
}
