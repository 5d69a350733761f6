import { drawStill } from '@quorvane/video-cut'
import { useEffect, useRef } from 'react'
import { mediaSrc } from '../../../lib/media-files.ts'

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
          return drawStill(canvas.current, mediaSrc(mediaId), at, ending.signal)
      })
      .catch(() => {})
    return () => ending.abort()
  }, [mediaId, at])
  return <canvas ref={canvas} width={320} height={180} />
}
