import type { MediaRecord } from '@quorvane/api-server'
import { AudioLines, Image } from 'lucide-react'
import { useState } from 'react'
import { ExpandableImage } from '../../components/ExpandableImage.tsx'
import { mediaSrc } from '../../lib/media-files.ts'
import styles from './assets.module.css'

type Shown = Pick<MediaRecord, 'id' | 'title' | 'mimeType'>

export const FramedAsset = ({ asset }: { asset: Shown }) => (
  <div className={styles.frame}>
    <AssetPreview asset={asset} />
  </div>
)

/** One file of the library, filling its frame without being cut. */
export function AssetPreview({ asset }: { asset: Shown }) {
  const [failed, setFailed] = useState(false)
  const { id, title, mimeType } = asset
  const shared = { src: mediaSrc(id), onError: () => setFailed(true) }
  if (failed) return <p className={styles.unseen}>Preview unavailable. Try downloading the asset.</p>
  if (mimeType.startsWith('video/'))
    return <video {...shared} controls playsInline preload="metadata" aria-label={title} />
  if (mimeType.startsWith('image/')) return <ExpandableImage {...shared} alt={title} loading="lazy" />
  const Icon = mimeType.startsWith('audio/') ? AudioLines : Image
  return (
    <span role="img" aria-label={mimeType} className={styles.unseen}>
      <Icon size={28} strokeWidth={1.25} aria-hidden="true" />
    </span>
  )
}
