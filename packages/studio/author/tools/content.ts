// Answers with pictures, as the agent tools show them to their models.
import { PNG_DATA } from '../../preview/screenshots.ts'

export const MAX_REFERENCE_IMAGE_BYTES = 8 * 1024 * 1024

type Block = { type: 'image'; data: string; mimeType: string } | { type: 'text'; text: string }

export const content = (...blocks: Block[]) => ({ content: blocks })

export const imageBlock = (data: string, mimeType: string): Block => ({ type: 'image', data, mimeType })

export const jsonBlock = (value: unknown): Block => ({ type: 'text', text: JSON.stringify(value) })

export function screenshotBlock(dataUrl: string): Block {
  if (!dataUrl.startsWith(PNG_DATA)) throw new Error('preview did not return a PNG screenshot')
  return imageBlock(dataUrl.slice(PNG_DATA.length), 'image/png')
}
