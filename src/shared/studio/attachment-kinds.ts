// Which files a founder can give the design author; the composer and the turn ask the same table.

const KINDS = [
  { label: 'Image', mediaType: 'image/png', extensions: ['png'] },
  { label: 'Image', mediaType: 'image/jpeg', extensions: ['jpg', 'jpeg'] },
  { label: 'Image', mediaType: 'image/webp', extensions: ['webp'] },
  { label: 'Image', mediaType: 'image/gif', extensions: ['gif'] },
  { label: 'PDF', mediaType: 'application/pdf', extensions: ['pdf'] },
  { label: 'Markdown', mediaType: 'text/markdown', extensions: ['md', 'markdown'] },
  { label: 'Text', mediaType: 'text/plain', extensions: ['txt'] },
  { label: 'CSV', mediaType: 'text/csv', extensions: ['csv'] },
  { label: 'JSON', mediaType: 'application/json', extensions: ['json'] },
  { label: 'HTML', mediaType: 'text/html', extensions: ['html', 'htm'] },
  { label: 'Word', mediaType: 'application/msword', extensions: ['doc'] },
  {
    label: 'Word',
    mediaType: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
    extensions: ['docx'],
  },
]

/**
 * Written by hand, not derived from the table: a new kind has to be added here as well.
 */
export const ATTACHMENT_KINDS_SENTENCE = 'images, PDF, Markdown, text, CSV, JSON, HTML and Word documents'

/** Any picture, whether or not its format is in the table. */
export const isImageMediaType = (mediaType: string): boolean => mediaType.startsWith('image/')

/** For a file picker. */
export const ATTACHMENT_ACCEPT = [
  'image/*',
  ...KINDS.filter(kind => !isImageMediaType(kind.mediaType)).flatMap(({ extensions }) =>
    extensions.map(extension => `.${extension}`),
  ),
].join(',')

/**
 * Matches the table's exact lower-case types, so "text/plain; charset=utf-8" does not count and
 * has to be inferred from the file name.
 */
export const isDocumentMediaType = (mediaType: string): boolean =>
  !isImageMediaType(mediaType) && KINDS.some(kind => kind.mediaType === mediaType)

/** Browsers often declare nothing, or only "octet-stream"; the name then decides. */
export function inferAttachmentMediaType(name: string, declared: string): string | undefined {
  const mediaType = declared.trim().toLowerCase()
  // A declared type that is accepted wins over the name: "image/png" on "notes.txt" stays a
  // picture.
  if (isImageMediaType(mediaType) || isDocumentMediaType(mediaType)) return mediaType
  // Without a dot `lastIndexOf` gives -1 and the slice takes the whole name, so a file called just
  // "pdf" counts as a PDF.
  const extension = name.slice(name.lastIndexOf('.') + 1).toLowerCase()
  // An extension outside the table gives undefined, which a caller has to handle as an unsupported
  // file.
  return KINDS.find(({ extensions }) => extensions.includes(extension))?.mediaType
}

/**
 * Does no trimming or lower-casing itself; a type outside the table that is no picture reads
 * "File".
 */
export const attachmentKindLabel = (mediaType: string): string =>
  isImageMediaType(mediaType) ? 'Image' : (KINDS.find(kind => kind.mediaType === mediaType)?.label ?? 'File')

/**
 * Units step by 1024: 1023 gives "1023 B", 1536 rounds to "2 KB", and 1572864 gives "1.5 MB".
 */
export function formatAttachmentSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`
  if (bytes < 1024 * 1024) return `${Math.round(bytes / 1024)} KB`
  return `${(bytes / 1024 / 1024).toFixed(1)} MB`
}
