/** What the API server takes as a document. */
const DOCUMENT_EXTENSIONS =
  'pdf docx txt md markdown csv json js jsx ts tsx mjs cjs py rb go rs java c h cpp hpp cs swift kt kts dart php sh bash zsh sql css scss html htm xml yaml yml toml ini'.split(
    ' ',
  )
const DOCUMENTS = new Set(DOCUMENT_EXTENSIONS)
const IMAGES = new Set(['png', 'jpg', 'jpeg', 'gif', 'webp', 'heic', 'heif'])
/** No browser of ours draws these. */
const UNDRAWN = new Set(['heic', 'heif'])
const TURN_IMAGES = new Set([...IMAGES].filter(suffix => suffix !== 'jpg').map(suffix => `image/${suffix}`))

const IMAGE_ACCEPT = 'image/*,.heic,.heif'
export const attachmentAccept = (allowDocuments: boolean) =>
  allowDocuments
    ? `${IMAGE_ACCEPT},${DOCUMENT_EXTENSIONS.map(suffix => `.${suffix}`).join(',')}`
    : IMAGE_ACCEPT

export const fileSuffix = (name: string) => name.slice(name.lastIndexOf('.') + 1).toLowerCase()

export const isImageFile = ({ type, name }: File) =>
  type ? type.startsWith('image/') : IMAGES.has(fileSuffix(name))

/** An agent reads only some kinds of image. A file without a type was known by its suffix. */
export const isTurnImage = ({ type }: File) => !type || TURN_IMAGES.has(type.toLowerCase())

export const isDocument = ({ name }: File) => DOCUMENTS.has(fileSuffix(name))

export const hasPreview = ({ type, name }: Pick<File, 'type' | 'name'>) =>
  !UNDRAWN.has(fileSuffix(name)) && !UNDRAWN.has(type.toLowerCase().replace('image/', ''))

/** For founders who add one where pictures are shown. */
export const SAVE_AS_JPEG = 'Save HEIC photos as JPEG first, on a Mac with File > Export in Preview.'

/** Spreadsheets and word processors put a picture of copied words beside them; the words are what is meant. */
export function pastedFiles(data: DataTransfer): File[] {
  const files = [...data.files]
  const isWritten = data.getData('text/plain').trim() !== ''
  if (files.length === 0 || !files.every(isImageFile) || !isWritten) return files
  // A file has its name beside it, and a picture of a page its page.
  const { body } = new DOMParser().parseFromString(data.getData('text/html'), 'text/html')
  return body.textContent.trim() && !body.querySelector('img') ? [] : files
}
