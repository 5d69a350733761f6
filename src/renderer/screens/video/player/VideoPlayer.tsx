import type { AspectRatio } from '@quorvane/operating-contracts'
import { captionPainter, videoDimensions } from '@quorvane/video-cut'
import { Pause, Play, RotateCcw } from 'lucide-react'
import { type CSSProperties, type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react'
import { IconButton } from '../../../components/Button.tsx'
import { useClip } from './use-clip.ts'
import styles from './VideoPlayer.module.css'

export interface VideoPlayerProps {
  src: string
  /** Drawn over the picture as an export burns it in. */
  caption?: string
  aspectRatio?: AspectRatio
  /** Where the clip begins and ends, in seconds; null for its own end. */
  start?: number
  end?: number | null
  volume?: number
}

/** "1:15" */
export const clock = (seconds: number) =>
  `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, '0')}`

/** Plays one clip between its trims. */
export function VideoPlayer({ src, caption = '', aspectRatio = '16:9', ...trim }: VideoPlayerProps) {
  const clip = useClip(src, trim)
  const { width, height } = videoDimensions(aspectRatio)
  const [canvas, captionError] = useCaption(caption, width, height)
  const isReady = clip.isReady && !clip.error
  const length = Math.max(0, clip.limit - clip.start)
  const position = Math.min(length, Math.max(0, clip.time - clip.start))

  function step(event: KeyboardEvent) {
    const by = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    if (!by) return
    event.preventDefault()
    clip.seek(position + by)
  }
  const error = clip.error ?? captionError
  return (
    <div className={styles.player} style={{ '--ratio': width / height } as CSSProperties}>
      <div className={styles.frame}>
        <video {...clip.element} preload="metadata" playsInline />
        <canvas
          ref={canvas}
          width={width}
          height={height}
          {...(caption.trim() ? { role: 'img', 'aria-label': caption } : { 'aria-hidden': true })}
        />
      </div>
      <div className={styles.controls}>
        <IconButton
          label={clip.isPlaying ? 'Pause preview' : 'Play preview'}
          disabled={!isReady}
          onClick={clip.toggle}
        >
          {clip.isPlaying ? <Pause aria-hidden="true" /> : <Play aria-hidden="true" />}
        </IconButton>
        <IconButton label="Restart preview" disabled={!isReady} onClick={() => clip.seek(0)}>
          <RotateCcw aria-hidden="true" />
        </IconButton>
        <input
          type="range"
          aria-label="Preview position"
          aria-valuetext={clock(position)}
          min={0}
          max={length}
          step="any"
          value={position}
          disabled={!isReady || length === 0}
          onKeyDown={step}
          onChange={event => clip.seek(Number(event.target.value))}
        />
        <span className={styles.time}>
          {clock(position)} / {clock(length)}
        </span>
      </div>
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
    </div>
  )
}

function useCaption(caption: string, width: number, height: number) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const [error, setError] = useState<string | null>(null)
  useLayoutEffect(() => {
    const context = canvas.current?.getContext('2d')
    if (!context) return
    context.clearRect(0, 0, width, height)
    try {
      captionPainter(context, caption, width, height)()
      setError(null)
    } catch {
      setError('This caption is too long to fit. Shorten it before exporting.')
    }
  }, [caption, width, height])
  return [canvas, error] as const
}
