/**
 * Chooses the container and codecs for a recording by taking the first entry of a preference list
 * that the caller's check accepts, MP4 before WebM, and pairs it with the matching file extension.
 */
export interface RecordingFormat {
  mimeType: string
  extension: 'mp4' | 'webm'
}

/** The first that the browser can write is taken. */
const TYPES = [
  'video/mp4;codecs=avc1.42001f,mp4a.40.2',
  'video/mp4',
  'video/webm;codecs=vp9,opus',
  'video/webm;codecs=vp8,opus',
  'video/webm',
]

export const formatOf = (mimeType: string): RecordingFormat => ({
  mimeType,
  extension: mimeType.startsWith('video/mp4') ? 'mp4' : 'webm',
})

export function recordingFormat(supported: (type: string) => boolean): RecordingFormat {
  const type = TYPES.find(supported)
  if (!type) throw new Error('This runtime does not support a video recording format.')
  return formatOf(type)
}
