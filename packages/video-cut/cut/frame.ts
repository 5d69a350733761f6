import type { AspectRatio } from '@quorvane/operating-contracts'

export interface Size {
  width: number
  height: number
}

const SIZES: Record<AspectRatio, Size> = {
  '9:16': { width: 720, height: 1280 },
  '16:9': { width: 1280, height: 720 },
  '1:1': { width: 1080, height: 1080 },
}

/** The pixels of every preview and export in this format. */
export function videoDimensions(aspectRatio: AspectRatio): Size {
  const size = SIZES[aspectRatio]
  if (!size) throw new Error('Unsupported video aspect ratio.')
  return size
}

/** Where a picture stands when it is drawn whole and centred. */
export function containFrame(width: number, height: number, targetWidth: number, targetHeight: number) {
  if (![width, height, targetWidth, targetHeight].every(size => Number.isFinite(size) && size > 0))
    throw new Error('The video has invalid frame dimensions.')
  const scale = Math.min(targetWidth / width, targetHeight / height)
  const drawn = { width: width * scale, height: height * scale }
  return { x: (targetWidth - drawn.width) / 2, y: (targetHeight - drawn.height) / 2, ...drawn }
}
