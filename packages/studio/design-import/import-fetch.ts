import { type FontFetcher, MAX_FONT_CSS_BYTES, MAX_FONT_FILE_BYTES } from './web-fonts.ts'

/** The service gives modern font files to browsers that it knows. */
const BROWSER_UA =
  'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/126.0.0.0 Safari/537.36'

async function read(url: string, timeoutMs: number, most: number) {
  const response = await fetch(url, {
    headers: { 'User-Agent': BROWSER_UA },
    signal: AbortSignal.timeout(timeoutMs),
  })
  if (!response.ok) {
    await response.body?.cancel()
    throw new Error(`HTTP ${response.status}`)
  }
  const pieces: Uint8Array[] = []
  let length = 0
  // One piece too many tells the caller that there was more.
  for await (const piece of response.body ?? []) {
    pieces.push(piece)
    length += piece.length
    if (length > most) break
  }
  return { bytes: Buffer.concat(pieces), contentType: response.headers.get('content-type') ?? undefined }
}

/** The network road of the font import. */
export const createImportFetch = (): FontFetcher => ({
  text: async url => (await read(url, 15_000, MAX_FONT_CSS_BYTES)).bytes.toString('utf8'),
  async binary(url) {
    const { bytes, contentType } = await read(url, 20_000, MAX_FONT_FILE_BYTES)
    return { bytes, ...(contentType && { contentType }) }
  },
})
