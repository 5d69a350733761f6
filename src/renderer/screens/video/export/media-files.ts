import { mediaSrc } from '../../../lib/media-files.ts'

const LARGEST = 150 * 1024 ** 2
const PATIENCE_MS = 120_000
const tooLarge = () => new Error('A clip exceeds the 150 MB export limit.')

/** Reads a whole file of the workspace. */
export async function loadVideoMedia(id: string, signal?: AbortSignal): Promise<Blob> {
  const patience = AbortSignal.timeout(PATIENCE_MS)
  const answer = await fetch(mediaSrc(id), {
    credentials: 'include',
    signal: signal ? AbortSignal.any([signal, patience]) : patience,
  })
  if (!answer.ok || !answer.body)
    throw new Error('A clip could not be loaded. Refresh the project and retry.')
  if (Number(answer.headers.get('content-length')) > LARGEST) {
    await answer.body.cancel()
    throw tooLarge()
  }
  const reader = answer.body.getReader()
  const chunks: Uint8Array<ArrayBuffer>[] = []
  let size = 0
  try {
    for (let part = await reader.read(); !part.done; part = await reader.read()) {
      size += part.value.byteLength
      if (size > LARGEST) throw tooLarge()
      chunks.push(part.value)
    }
  } finally {
    await reader.cancel().catch(() => {})
    reader.releaseLock()
  }
  return new Blob(chunks, { type: answer.headers.get('content-type')?.split(';')[0]?.trim() ?? '' })
}
