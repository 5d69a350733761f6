import type { MediaRecord } from '@quorvane/api-server'
import { Film, Image } from 'lucide-react'
import { useState } from 'react'
import { mediaSrc } from '../../lib/media-files.ts'
import { FilmPlayer } from './FilmPlayer.tsx'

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
    <FilmPlayer
      id={asset.id}
      muted
      aria-hidden="true"
      onError={fail}
      onLoadedMetadata={({ currentTarget }) => {
        if (currentTarget.duration > 0.2)
          currentTarget.currentTime = Math.min(0.5, currentTarget.duration / 2)
      }}
    />
  ) : (
    <img src={mediaSrc(asset.id)} alt="" loading="lazy" onError={fail} />
  )
}
