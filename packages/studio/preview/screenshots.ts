export const PNG_DATA = 'data:image/png;base64,'

const dataAddress = (png: Uint8Array) => PNG_DATA + Buffer.from(png).toString('base64')

/** One capture gives both pictures: a second capture could show another moment. */
export async function encodeScreenshots(
  png: Uint8Array,
  width: number,
  scale: number,
): Promise<{ screenshot?: string; screenshotHiDpi?: string }> {
  if (png.length === 0) return {}
  if (scale === 1) return { screenshot: dataAddress(png) }
  const { default: sharp } = await import('sharp')
  const small = await sharp(png).resize({ width, withoutEnlargement: true }).png().toBuffer()
  return { screenshot: dataAddress(small), screenshotHiDpi: dataAddress(png) }
}
