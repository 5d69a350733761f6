// A workspace's logo travels as a small PNG, whatever the founder picked.

export const LOGO_SIDE = 256
export const MIN_SIDE = 32

/** The size to draw an image at; a vector may have none of its own. */
export function logoSize(width: number, height: number, vector: boolean) {
  const [wide, high] = [width || LOGO_SIDE, height || LOGO_SIDE]
  const longest = Math.max(wide, high)
  if (!vector && longest < MIN_SIDE) throw new Error(`That image is under ${MIN_SIDE} pixels.`)
  const scale = vector ? LOGO_SIDE / longest : Math.min(1, LOGO_SIDE / longest)
  const scaled = (side: number) => Math.max(1, Math.round(side * scale))
  return { width: scaled(wide), height: scaled(high) }
}

async function logoPng(address: string, vector: boolean): Promise<string> {
  const image = new Image()
  image.src = address
  await image.decode().catch(() => {
    throw new Error('That image could not be read.')
  })
  const { width, height } = logoSize(image.naturalWidth, image.naturalHeight, vector)
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const context = canvas.getContext('2d')
  if (!context) throw new Error('That image could not be drawn.')
  context.drawImage(image, 0, 0, width, height)
  return canvas.toDataURL('image/png')
}

export async function logoFromFile(file: File): Promise<string> {
  if (!file.type.startsWith('image/')) throw new Error('Choose an image file.')
  const address = URL.createObjectURL(file)
  try {
    return await logoPng(address, file.type === 'image/svg+xml')
  } finally {
    URL.revokeObjectURL(address)
  }
}

export const logoFromIcon = (dataUrl: string) => logoPng(dataUrl, dataUrl.startsWith('data:image/svg+xml'))
