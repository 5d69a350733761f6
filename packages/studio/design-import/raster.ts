import type { Sharp } from 'sharp'

export const RASTER_EXTENSIONS = ['.png', '.jpg', '.jpeg', '.webp', '.avif']
const RASTER_BOUNDS = [4096, 3072, 2048, 1536, 1024, 768, 512]

export interface RasterInput {
  bytes: Uint8Array
  /** With its point. */
  extension: string
  maxBytes: number
}

/** The largest picture that fits; nothing for an animation or for what can't be read. */
export async function optimizeOversizedRaster(input: RasterInput): Promise<Uint8Array | undefined> {
  if (!RASTER_EXTENSIONS.includes(input.extension.toLowerCase())) return undefined
  try {
    const { default: sharp } = await import('sharp')
    const { pages = 1, icc } = await sharp(input.bytes, { pages: -1 }).metadata()
    if (pages > 1) return undefined
    for (const bound of RASTER_BOUNDS) {
      for (const keepProfile of icc ? [true, false] : [false]) {
        const encoded = await encodeRaster(input, bound, keepProfile)
        if (encoded.length <= input.maxBytes) return encoded
      }
    }
  } catch {
    // Its page shows a gap, and the founder reads why.
  }
  return undefined
}

export async function encodeRaster(
  { bytes, extension }: Pick<RasterInput, 'bytes' | 'extension'>,
  bound: number,
  keepProfile: boolean,
): Promise<Uint8Array> {
  const { default: sharp } = await import('sharp')
  const image = sharp(bytes, { failOn: 'error' })
    .autoOrient()
    .resize({ width: bound, height: bound, fit: 'inside', withoutEnlargement: true })
  return encoded(keepProfile ? image.keepIccProfile() : image, extension.toLowerCase()).toBuffer()
}

function encoded(image: Sharp, extension: string): Sharp {
  switch (extension) {
    case '.png':
      return image.png({ compressionLevel: 9, adaptiveFiltering: true })
    case '.jpg':
    case '.jpeg':
      return image.jpeg({ quality: 92, chromaSubsampling: '4:4:4', mozjpeg: true })
    case '.webp':
      return image.webp({ quality: 92, smartSubsample: true, effort: 6 })
    case '.avif':
      return image.avif({ quality: 80, effort: 6, chromaSubsampling: '4:4:4' })
    default:
      throw new Error('Unsupported oversized raster format')
  }
}
