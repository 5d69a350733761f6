import type { MediaRecord } from '@quorvane/api-server'
import { AudioLines, Image } from 'lucide-react'
import { useState } from 'react'
import { ExpandableImage } from '../../components/ExpandableImage.tsx'
import { mediaSrc } from '../../lib/media-files.ts'
import styles from './assets.module.css'
import { FilmPlayer } from './FilmPlayer.tsx'

type Shown = Pick<MediaRecord, 'id' | 'title' | 'mimeType'>

/** One of many. */
export const FramedAsset = ({ asset }: { asset: Shown }) => (
  <div className={styles.frame}>
    <AssetPreview asset={asset} controls="pointed-at" />
  </div>
)

/** One file of the library, filling its frame without being cut. */
export function AssetPreview({
  asset,
  controls = 'always',
}: {
  asset: Shown
  controls?: 'always' | 'pointed-at'
}) {
  const [failed, setFailed] = useState(false)
  const { id, title, mimeType } = asset
  const fail = () => setFailed(true)
  if (failed) return <p className={styles.unseen}>Preview unavailable. Try downloading the asset.</p>
  if (mimeType.startsWith('video/'))
    return <FilmPlayer id={id} controls={controls} aria-label={title} onError={fail} />
  if (mimeType.startsWith('image/'))
    return <ExpandableImage src={mediaSrc(id)} alt={title} loading="lazy" onError={fail} />
  const Icon = mimeType.startsWith('audio/') ? AudioLines : Image
  return (
    <span role="img" aria-label={mimeType} className={styles.unseen}>
      <Icon size={28} strokeWidth={1.25} aria-hidden="true" />
    </span>
  )
}
