import { createWriteStream } from 'node:fs'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { fetch } from 'undici'
import { publicAgent } from '../../public-address.ts'

const FETCH_MS = 30 * 60_000
const LARGEST = 1024 ** 3

async function* withinReason(parts: AsyncIterable<Uint8Array>) {
  let bytes = 0
  for await (const part of parts) {
    bytes += part.length
    if (bytes > LARGEST) throw new Error('A file is larger than any that is kept.')
    yield part
  }
}

/**
 * Saves a file that a service made, wherever it says that it lies, without our key: whoever serves it needs none. `own` is
 * the origin of the service itself. False when the file is no longer there.
 */
export async function fetchFile(address: string, path: string, own: string): Promise<boolean> {
  const dispatcher = publicAgent({ own, protocols: ['https:'] })
  try {
    const response = await fetch(address, { dispatcher, signal: AbortSignal.timeout(FETCH_MS) })
    if (response.status === 404 || response.status === 410) return false
    if (!response.ok || !response.body) throw new Error(`A file was answered with ${response.status}.`)
    const file = createWriteStream(path, { mode: 0o600, flush: true })
    await pipeline(Readable.fromWeb(response.body), withinReason, file)
    return true
  } finally {
    await dispatcher.destroy()
  }
}
