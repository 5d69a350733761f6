import { resolveMediaDuration } from '../cut/media-duration.ts'
import { closeClip, mediaReady } from './load-clips.ts'
import { PlaybackInterrupted } from './render-scene.ts'

const MOST_SECONDS_OFF = 1 / 3

/** Reads a finished film: whatever held up its recording, one whose subtitles wouldn't fit is no film of its storyboard. */
export async function requireLength(film: Blob, seconds: number, signal: AbortSignal) {
  const element = document.createElement('video')
  const address = URL.createObjectURL(film)
  try {
    await mediaReady(element, signal, () => {
      element.src = address
    })
    const duration = await resolveMediaDuration(element, signal)
    if (Math.abs(duration - seconds) > MOST_SECONDS_OFF)
      throw new PlaybackInterrupted(
        'This device was too busy to record the film at its right length. Export it again.',
      )
  } finally {
    closeClip({ element, address })
  }
}
