import type { MediaRecord } from '@quorvane/api-server'
import { Film, Image } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { mediaSrc } from '../../lib/media-files.ts'

type Shown = Pick<MediaRecord, 'id' | 'mimeType'>

/** One image or video, filling its box; named by whatever stands around it. */
export function AssetThumb({ asset }: { asset: Shown }) {
  const [failed, setFailed] = useState(false)
  const isVideo = asset.mimeType.startsWith('video/')
  const fail = () => setFailed(true)
  if (failed) {
    const Icon = isVideo ? Film : Image
    return <Icon size={26} strokeWidth={1.25} aria-hidden="true" />
  }
  return isVideo ? (
    <VideoThumb asset={asset} onError={fail} />
  ) : (
    <img src={mediaSrc(asset.id)} alt="" loading="lazy" onError={fail} />
  )
}

/** A still of a video, read once it comes near what can be seen: a library may hold hundreds. */
function VideoThumb({ asset, onError }: { asset: Shown; onError(): void }) {
  const video = useRef<HTMLVideoElement>(null)
  const [isNear, setIsNear] = useState(typeof IntersectionObserver === 'undefined')
  useEffect(() => {
    if (isNear || !video.current) return
    const observer = new IntersectionObserver(([entry]) => entry?.isIntersecting && setIsNear(true), {
      rootMargin: '80px',
    })
    observer.observe(video.current)
    return () => observer.disconnect()
  }, [isNear])
  return (
    // biome-ignore lint/a11y/noAriaHiddenOnFocusable: without controls it takes no focus
    <video
      ref={video}
      src={isNear ? mediaSrc(asset.id) : undefined}
      preload="metadata"
      muted
      playsInline
      aria-hidden="true"
      onError={onError}
      onLoadedMetadata={({ currentTarget }) => {
        if (currentTarget.duration > 0.2)
          currentTarget.currentTime = Math.min(0.5, currentTarget.duration / 2)
      }}
    />
  )
}
