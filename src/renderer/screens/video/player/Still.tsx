import { useEffect, useRef } from 'react'
import { mediaSrc } from '../../../lib/media-files.ts'
import { waitFor } from '../cut/waits.ts'

const PATIENCE_MS = 5_000

const ready = (video: HTMLVideoElement, event: string, signal: AbortSignal, begin: () => void) =>
  waitFor<void>({
    signal,
    timeout: PATIENCE_MS,
    late: 'This clip shows no picture.',
    begin({ done, failed, on }) {
      on(video, [event], done)
      on(video, ['error'], () => failed(new Error('This clip shows no picture.')))
      begin()
    },
  })

async function draw(canvas: HTMLCanvasElement, src: string, at: number, signal: AbortSignal) {
  const video = document.createElement('video')
  video.muted = true
  video.preload = 'auto'
  try {
    await ready(video, 'loadeddata', signal, () => {
      video.src = src
    })
    if (at > 0)
      await ready(video, 'seeked', signal, () => {
        video.currentTime = at
      })
    canvas.height = Math.round((canvas.width * video.videoHeight) / video.videoWidth) || canvas.height
    canvas.getContext('2d')?.drawImage(video, 0, 0, canvas.width, canvas.height)
  } finally {
    video.removeAttribute('src')
    video.load()
  }
}

// A browser opens only so many players: pictures are taken one after the other.
let last = Promise.resolve()

/** One picture of a clip. It stays empty where there is none: what stands beside it says which clip it is. */
export function Still({ mediaId, at = 0 }: { mediaId: string; at?: number }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useEffect(() => {
    const ending = new AbortController()
    last = last
      .then(() => {
        if (canvas.current && !ending.signal.aborted)
          return draw(canvas.current, mediaSrc(mediaId), at, ending.signal)
      })
      .catch(() => {})
    return () => ending.abort()
  }, [mediaId, at])
  return <canvas ref={canvas} width={320} height={180} />
}
