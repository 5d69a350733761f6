const DATA_URL = /^data:([^;,]+);base64,([A-Za-z0-9+/]+={0,2})$/

/** The media type comes lower-cased; nothing for a text of another form. */
export function decodeDataUrl(dataUrl: string): { mediaType: string; bytes: Buffer } | undefined {
  const match = DATA_URL.exec(dataUrl)
  return match ? { mediaType: match[1]!.toLowerCase(), bytes: Buffer.from(match[2]!, 'base64') } : undefined
}

export const toDataUrl = (mediaType: string, bytes: Buffer): string =>
  `data:${mediaType};base64,${bytes.toString('base64')}`

/** The same content under the type that was decided for it, whatever the file claimed to be. */
export const withMediaType = (dataUrl: string, mediaType: string): string =>
  dataUrl.replace(/^data:[^,]*;base64,/, `data:${mediaType};base64,`)
