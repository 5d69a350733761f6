import type { TimelineScene } from '../cut/timeline.ts'
import { waitFor } from '../cut/waits.ts'

/** The machine was too busy for an even recording: another try may well succeed. */
export class PlaybackInterrupted extends Error {}

const FRAME_MS = 1000 / 30
const LONGEST_GAP_MS = 250
const LONGEST_STALL_MS = 1_500
const LARGEST_DRIFT = 0.75
/** Files may end a little before the length that they declare. */
const EARLY_END = 0.025

/**
 * Plays a take, which stands at its trim start, and draws it thirty times a second. An uneven recording is refused
 * instead of made.
 */
export async function renderScene(
  video: HTMLVideoElement,
  { scene, trimStart, trimEnd, start, end }: TimelineScene,
  signal: AbortSignal,
  draw: () => void,
  progress: (position: number) => void,
) {
  const length = trimEnd - trimStart
  try {
    await waitFor<void>({
      signal,
      timeout: length * 1000 + 5_000,
      late: 'Video playback timed out.',
      begin({ done, failed, on, after }) {
        const began = performance.now()
        let ticked = began
        let movedAt = began
        let seen = video.currentTime

        const ended = () =>
          video.currentTime < trimEnd - EARLY_END
            ? failed(new Error(`The clip ended before the trim end for ${scene.title}.`))
            : done()

        function tick() {
          const now = performance.now()
          const position = video.currentTime
          if (now - ticked > LONGEST_GAP_MS)
            throw new PlaybackInterrupted(
              'Video rendering was interrupted. Keep the studio open while exporting.',
            )
          ticked = now
          if (position > seen + 0.001) {
            seen = position
            movedAt = now
          }
          if (now - movedAt > LONGEST_STALL_MS)
            throw new PlaybackInterrupted(`Playback stalled for ${scene.title}.`)
          const played = position - trimStart
          if (Math.abs((now - began) / 1000 - played) > LARGEST_DRIFT)
            throw new PlaybackInterrupted(
              'Video playback was interrupted. Keep the studio open while exporting.',
            )
          draw()
          progress(Math.min(end, start + played))
          if (position >= trimEnd - 0.001) return done()
          if (video.ended) return ended()
          after(Math.max(1, Math.min(FRAME_MS, (trimEnd - position) * 1000)), tick)
        }
        on(video, ['ended'], ended)
        video.play().catch(failed)
        after(Math.min(FRAME_MS, length * 1000), tick)
      },
    })
  } finally {
    video.pause()
  }
}
