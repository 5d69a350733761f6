// Which files can be references of a paid video; the window asks before it sends any, the server before it asks for money.
export const REFERENCE_IMAGES = ['image/jpeg', 'image/png', 'image/webp']
export const REFERENCE_VIDEOS = ['video/mp4', 'video/quicktime']
export const REFERENCE_TYPES = [...REFERENCE_IMAGES, ...REFERENCE_VIDEOS]

export const WRONG_REFERENCE = 'Choose JPG, PNG, WebP, MP4, or MOV references.'
const TOO_LARGE = 'Use images up to 8 MB each and 36 MB combined, and videos up to 50 MB combined.'
const MB = 1024 ** 2

/** Why files can't be references; null when all of them can. */
export function referenceFault(files: readonly { type: string; size: number }[]): string | null {
  if (files.some(({ type }) => !REFERENCE_TYPES.includes(type))) return WRONG_REFERENCE
  const sizes = (types: string[]) => files.filter(({ type }) => types.includes(type)).map(({ size }) => size)
  const sum = (numbers: number[]) => numbers.reduce((all, one) => all + one, 0)
  const images = sizes(REFERENCE_IMAGES)
  const isTooLarge =
    images.some(size => size > 8 * MB) || sum(images) > 36 * MB || sum(sizes(REFERENCE_VIDEOS)) > 50 * MB
  return isTooLarge ? TOO_LARGE : null
}
