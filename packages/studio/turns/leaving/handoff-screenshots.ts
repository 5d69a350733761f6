import type { Sharp } from 'sharp'
import { sha256 } from '../../workspace/files/hashed.ts'

export interface HandoffScreenshot {
  screenId: string
  mimeType: 'image/webp'
  sha256: string
  bytes: number
  dataBase64: string
}

/** What the API server accepts for one picture. */
const MAX_SCREENSHOT_BYTES = 700 * 1024
const QUALITY_LADDER = [80, 75, 70]

/** Screens whose picture is missing or too large at every width are left out. */
export async function encodeHandoffScreenshots(
  screens: readonly { id: string }[],
  sources: Readonly<Record<string, string>>,
  widthCaps: readonly number[],
  mostBytes = MAX_SCREENSHOT_BYTES,
): Promise<HandoffScreenshot[]> {
  const encoded = await Promise.all(
    screens.map(async ({ id }) => {
      const picture = Object.hasOwn(sources, id)
        ? await encodePicture(sources[id]!, widthCaps, mostBytes)
        : undefined
      return picture && { screenId: id, ...picture }
    }),
  )
  return encoded.filter(picture => picture !== undefined)
}

async function encodePicture(
  address: string,
  widthCaps: readonly number[],
  mostBytes: number,
): Promise<Omit<HandoffScreenshot, 'screenId'> | undefined> {
  const data = /^data:image\/[^,]*,(.*)$/s.exec(address)?.[1]
  if (data === undefined) return undefined
  const { default: sharp } = await import('sharp')
  const picture: Sharp = sharp(Buffer.from(data, 'base64'))
  for (const [step, width] of widthCaps.entries()) {
    const quality = QUALITY_LADDER[step] ?? QUALITY_LADDER.at(-1)!
    try {
      const webp = await picture
        .clone()
        .resize({ width, withoutEnlargement: true })
        .webp({ quality })
        .toBuffer()
      if (webp.length <= mostBytes)
        return {
          mimeType: 'image/webp',
          sha256: sha256(webp),
          bytes: webp.length,
          dataBase64: webp.toString('base64'),
        }
    } catch {
      return undefined
    }
  }
  return undefined
}
