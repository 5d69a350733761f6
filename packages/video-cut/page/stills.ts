/*
 * Takes still pictures from a film by seeking one muted video element, drawing each position into
 * one canvas and encoding that as JPEG. The film must have loaded before its length and size are
 * read, and the length decides which positions are allowed. Seeks run one after another, because
 * the element and canvas are shared.
 */
import { resolveMediaDuration } from '../cut/media-duration.ts'
import { pictureReady } from '../cut/still.ts'

export interface Stills {
  /** Of the whole film. */
  durationSeconds: number
  pictures: { atSeconds: number; jpeg: string }[]
}

const LONGEST_SIDE = 768
const WITHOUT_A_CHOICE = 4

/** Pictures of a film at the given seconds, in Base64; spread evenly when none are given. */
export async function takeStills(film: Blob, seconds: number[]): Promise<Stills> {
  const video = document.createElement('video')
  video.muted = true
  // Otherwise the first picture may be black until the film moves.
  video.preload = 'auto'
  const address = URL.createObjectURL(film)
  try {
    await pictureReady(video, 'loadeddata', () => {
      video.src = address
    })
    const durationSeconds = await resolveMediaDuration(video)
    // The middles of four equal parts: a film of 8 seconds gives 1, 3, 5 and 7.
    const chosen = seconds.length
      ? seconds
      : Array.from(
          { length: WITHOUT_A_CHOICE },
          (_, index) => ((index + 0.5) / WITHOUT_A_CHOICE) * durationSeconds,
        )
    // Shrinks but never enlarges: 1920 by 1080 gives 0.4, so 768 by 432.
    const scale = Math.min(1, LONGEST_SIDE / Math.max(video.videoWidth, video.videoHeight))
    const canvas = Object.assign(document.createElement('canvas'), {
      width: Math.round(video.videoWidth * scale),
      height: Math.round(video.videoHeight * scale),
    })
    const pictures: Stills['pictures'] = []
    for (const wanted of chosen) {
      // The very end shows nothing.
      const atSeconds = Math.max(0, Math.min(wanted, durationSeconds - 0.05))
      // At this position already, the loaded picture can be drawn without a seek.
      if (video.currentTime !== atSeconds)
        await pictureReady(video, 'seeked', () => {
          video.currentTime = atSeconds
        })
      canvas.getContext('2d')!.drawImage(video, 0, 0, canvas.width, canvas.height)
      pictures.push({
        atSeconds: Math.round(atSeconds * 100) / 100,
        jpeg: canvas.toDataURL('image/jpeg', 0.8).split(',')[1]!,
      })
    }
    return { durationSeconds: Math.round(durationSeconds * 100) / 100, pictures }
  } finally {
    URL.revokeObjectURL(address)
  }
}
