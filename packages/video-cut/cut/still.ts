import { waitFor } from './waits.ts'

const PATIENCE_MS = 5_000
const NO_PICTURE = 'This clip shows no picture.'
/** An agent that took a slow clip for one without a picture would leave it out of the film. */
const LATE = 'This device was too slow to show this clip. Try again.'

/** Sets a source or a position, and waits for its event. */
export const pictureReady = (
  video: HTMLVideoElement,
  event: 'loadeddata' | 'seeked',
  begin: () => void,
  signal?: AbortSignal,
) =>
  waitFor<void>({
    signal,
    timeout: PATIENCE_MS,
    late: LATE,
    begin({ done, failed, on }) {
      // Of a phone's clip in a format that the browser doesn't know, it plays the sound alone.
      on(video, [event], () => (video.videoWidth ? done() : failed(new Error(NO_PICTURE))))
      on(video, ['error'], () => failed(new Error(NO_PICTURE)))
      begin()
    },
  })

/** Draws one picture of a clip, as high as the canvas's width makes it. */
export async function drawStill(canvas: HTMLCanvasElement, src: string, at: number, signal: AbortSignal) {
  const video = document.createElement('video')
  video.muted = true
  video.preload = 'auto'
  try {
    await pictureReady(
      video,
      'loadeddata',
      () => {
        video.src = src
      },
      signal,
    )
    if (at > 0)
      await pictureReady(
        video,
        'seeked',
        () => {
          video.currentTime = at
        },
        signal,
      )
    canvas.height = Math.round((canvas.width * video.videoHeight) / video.videoWidth) || canvas.height
    canvas.getContext('2d')?.drawImage(video, 0, 0, canvas.width, canvas.height)
  } finally {
    video.removeAttribute('src')
    video.load()
  }
}
