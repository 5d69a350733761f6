// The pictures that the author may look at: those that the founder attached, and those copied with a reference.
import { lstatSync, readFileSync, realpathSync, statSync } from 'node:fs'
import path from 'node:path'
import { isWithin } from '../../workspace/files/confinement.ts'
import { decodeDataUrl } from '../../workspace/store/data-url.ts'
import type { AuthorImage } from '../creator.ts'
import { normalizePath } from '../paths.ts'
import type { HostTool } from '../runtime.ts'
import { argumentsOf, inputSchema } from './arguments.ts'
import { content, imageBlocks, jsonBlock, MAX_REFERENCE_IMAGE_BYTES } from './content.ts'

const READABLE = new Set(['image/png', 'image/jpeg', 'image/webp'])

/** Nothing for a picture that the author's models can't be shown. */
export function attachedImage({ imageDataUrl = '' }: AuthorImage) {
  const image = decodeDataUrl(imageDataUrl)
  const isReadable =
    image &&
    READABLE.has(image.mediaType) &&
    image.bytes.length > 0 &&
    image.bytes.length <= MAX_REFERENCE_IMAGE_BYTES
  return isReadable ? image : undefined
}

export const listReferenceImagesTool = (images: readonly AuthorImage[]): HostTool => ({
  name: 'list_reference_images',
  description: 'List the images that the founder attached to this turn; read_attached_image shows one.',
  readOnly: true,
  inputSchema: inputSchema(),
  invoke: async () => ({
    images: images
      .filter(image => attachedImage(image))
      .map(({ path, name, note = null, mediaType }) => ({ path, name, note, mediaType })),
  }),
})

export const readAttachedImageTool = (images: readonly AuthorImage[]): HostTool => ({
  name: 'read_attached_image',
  description:
    'Look at one image that the founder attached, by its path from list_reference_images. A long page comes in parts, in their order.',
  readOnly: true,
  inputSchema: inputSchema({ path: { type: 'string' } }, ['path']),
  async invoke(input) {
    const wanted = argumentsOf(input).path
    const attached = images.find(({ path }) => path === wanted)
    const image = attached && attachedImage(attached)
    if (!image) throw new Error('attached image not found or invalid')
    const { path, name, note = null } = attached
    return content(...(await imageBlocks(image.bytes, image.mediaType)), jsonBlock({ path, name, note }))
  },
})

function mediaTypeOf(bytes: Buffer): string | undefined {
  if (bytes.subarray(0, 8).equals(Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'))) return 'image/png'
  if (bytes.subarray(0, 3).equals(Buffer.from([0xff, 0xd8, 0xff]))) return 'image/jpeg'
  const isWebp = bytes.toString('latin1', 0, 4) === 'RIFF' && bytes.toString('latin1', 8, 12) === 'WEBP'
  return isWebp ? 'image/webp' : undefined
}

export function referenceImage(root: string, given: unknown): { bytes: Buffer; mediaType: string } {
  const wanted = normalizePath(given)
  if (!wanted.startsWith('references/')) throw new Error('reference images must be under references/')
  const tree = realpathSync(root)
  let place = tree
  for (const segment of wanted.split('/')) {
    place = path.join(place, segment)
    if (lstatSync(place).isSymbolicLink()) throw new Error('reference image may not use symlinks')
  }
  if (!isWithin(tree, realpathSync(place))) throw new Error('reference image is outside the workspace')
  const { size } = statSync(place)
  if (size === 0 || size > MAX_REFERENCE_IMAGE_BYTES)
    throw new Error('reference image must be between 1 byte and 8 MiB')
  const bytes = readFileSync(place)
  const mediaType = mediaTypeOf(bytes)
  if (!mediaType) throw new Error('reference image must be a PNG, JPEG, or WebP file')
  return { bytes, mediaType }
}

export const readReferenceImageTool = (root: string): HostTool => ({
  name: 'read_reference_image',
  description:
    'Look at a copied PNG, JPEG or WebP product reference under references/. A long page comes in parts, in their order.',
  readOnly: true,
  inputSchema: inputSchema({ path: { type: 'string' } }, ['path']),
  async invoke(input) {
    const { bytes, mediaType } = referenceImage(root, argumentsOf(input).path)
    return content(...(await imageBlocks(bytes, mediaType)))
  },
})
