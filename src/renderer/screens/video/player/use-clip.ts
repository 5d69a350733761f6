import { resolveMediaDuration } from '@quorvane/video-cut'
import { useEffect, useRef, useState } from 'react'

interface Trim {
  start?: number
  end?: number | null
  volume?: number
}

/** What was typed may be out of every bound. */
function usable({ start = 0, end = null, volume = 1 }: Trim) {
  const from = Number.isFinite(start) ? Math.max(0, start) : 0
  return {
    start: from,
    end: end === null || !Number.isFinite(end) ? null : Math.max(from, end),
    volume: Number.isFinite(volume) ? Math.min(1, Math.max(0, volume)) : 1,
  }
}

/** A video element that plays between its trims; positions count from the first of them. */
export function useClip(src: string, trim: Trim) {
  const { start, end, volume } = usable(trim)
  const video = useRef<HTMLVideoElement>(null)
  const measuring = useRef<AbortController>(null)
  const [duration, setDuration] = useState(0)
  const [time, setTime] = useState(start)
  const [isPlaying, setIsPlaying] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const limit = end === null ? duration : Math.min(end, duration)

  useEffect(() => {
    const element = video.current!
    element.src = src
    setDuration(0)
    setError(null)
    setIsPlaying(false)
    return () => {
      measuring.current?.abort()
      element.pause()
      // Frees its decoder.
      element.removeAttribute('src')
      element.load()
    }
  }, [src])

  useEffect(() => {
    const element = video.current!
    element.volume = volume
    if (!duration) return
    element.pause()
    element.currentTime = start
    setTime(start)
    // A new end returns to the start as well.
    void end
  }, [start, end, volume, duration])

  async function measure(element: HTMLVideoElement) {
    measuring.current?.abort()
    measuring.current = new AbortController()
    const { signal } = measuring.current
    try {
      const seconds = await resolveMediaDuration(element, signal)
      if (!signal.aborted) setDuration(seconds)
    } catch {
      if (!signal.aborted) setError('This clip has no readable duration. Choose another take.')
    }
  }

  function seek(position: number) {
    const element = video.current
    if (!element || !duration) return
    element.currentTime = Math.min(Math.max(start, limit), start + Math.max(0, position))
    setTime(element.currentTime)
  }

  return {
    start,
    limit,
    time,
    isReady: duration > 0,
    isPlaying,
    error,
    seek,
    toggle() {
      const element = video.current!
      if (!element.paused) return element.pause()
      if (element.currentTime >= limit || element.currentTime < start) element.currentTime = start
      element.play().catch(cause => {
        // Paused before it began.
        if (cause?.name !== 'AbortError') setError('This video could not play. Try downloading the asset.')
      })
    },
    element: {
      ref: video,
      onLoadedMetadata: () => void measure(video.current!),
      onPlay: () => setIsPlaying(true),
      onPause: () => setIsPlaying(false),
      onEnded: () => setIsPlaying(false),
      onTimeUpdate() {
        const element = video.current!
        // While its length is looked for, the element is somewhere else.
        if (!duration) return
        setTime(element.currentTime)
        if (limit > 0 && element.currentTime >= limit) element.pause()
      },
      onError() {
        if (video.current?.error)
          setError('This clip could not be loaded. Refresh the project or choose another take.')
      },
    },
  }
}
