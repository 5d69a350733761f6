import { DARK_INK, LIGHT_INK } from '../chrome/measures.ts'

/** What can be read on an opaque ground. */
export function inkFor([red, green, blue]: readonly [number, number, number, ...number[]]): string {
  const luminance = 0.2126 * linear(red) + 0.7152 * linear(green) + 0.0722 * linear(blue)
  return luminance < 0.179 ? LIGHT_INK : DARK_INK
}

function linear(channel: number): number {
  const value = channel / 255
  return value <= 0.04045 ? value / 12.92 : ((value + 0.055) / 1.055) ** 2.4
}

let pixel: CanvasRenderingContext2D | null | undefined

/** Any colour the engine can compute, as red, green, blue and alpha. */
export function channelsOf(color: string): [number, number, number, number] | undefined {
  if (pixel === undefined) {
    const canvas = document.createElement('canvas')
    canvas.width = canvas.height = 1
    pixel = canvas.getContext('2d', { willReadFrequently: true })
  }
  if (!pixel) return undefined
  pixel.clearRect(0, 0, 1, 1)
  pixel.fillStyle = color
  pixel.fillRect(0, 0, 1, 1)
  return [...pixel.getImageData(0, 0, 1, 1).data] as [number, number, number, number]
}
