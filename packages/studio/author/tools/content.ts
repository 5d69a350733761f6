// Answers with pictures, as the agent tools show them to their models.
import { PNG_DATA } from '../../preview/screenshots.ts'

export const MAX_REFERENCE_IMAGE_BYTES = 8 * 1024 * 1024

type Block = { type: 'image'; data: string; mimeType: string } | { type: 'text'; text: string }

export const content = (...blocks: Block[]) => ({ content: blocks })

export const imageBlock = (data: string, mimeType: string): Block => ({ type: 'image', data, mimeType })

/** Agent tools shrink a picture until no side is longer. */
export const LONGEST_SIDE = 2000
const MOST_PARTS = 12

/** A long page comes in parts, from its beginning to its end: as one picture, nobody could read it. */
export async function imageBlocks(bytes: Buffer, mediaType: string): Promise<Block[]> {
  const whole = imageBlock(bytes.toString('base64'), mediaType)
  try {
    const { default: sharp } = await import('sharp')
    const { width, height } = await sharp(bytes).metadata()
    const length = Math.max(width, height)
    const breadth = Math.min(width, height)
    if (length <= 2 * LONGEST_SIDE || length <= 2 * breadth) return [whole]
    const most = Math.max(LONGEST_SIDE, breadth, Math.ceil(length / MOST_PARTS))
    const parts: Block[] = []
    for (let at = 0; at < length; at += most) {
      const size = Math.min(most, length - at)
      const area =
        height > width ? { left: 0, top: at, width, height: size } : { left: at, top: 0, width: size, height }
      parts.push(imageBlock((await sharp(bytes).extract(area).toBuffer()).toString('base64'), mediaType))
    }
    return parts
  } catch {
    // What can't be read here may still be shown.
    return [whole]
  }
}

export const jsonBlock = (value: unknown): Block => ({ type: 'text', text: JSON.stringify(value) })

export function screenshotBlock(dataUrl: string): Block {
  if (!dataUrl.startsWith(PNG_DATA)) throw new Error('preview did not return a PNG screenshot')
  return imageBlock(dataUrl.slice(PNG_DATA.length), 'image/png')
}
