import type { MediaRecord } from '@quorvane/api-server'
import { Check, Film } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { SearchField } from '../../components/FilterBar.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { Tabs } from '../../components/Tabs.tsx'
import words from '../../components/words.module.css'
import { formatDateTime } from '../../lib/dates.ts'
import { AddFiles } from './AddFiles.tsx'
import { AssetThumb } from './AssetThumb.tsx'
import styles from './picker.module.css'

const KINDS = [
  { value: 'all', label: 'All' },
  { value: 'image', label: 'Images' },
  { value: 'video', label: 'Videos' },
] as const
type Kind = (typeof KINDS)[number]['value']

export interface CreativeAssetPickerProps {
  assets: MediaRecord[]
  /** In the order in which they were chosen. */
  selectedIds: string[]
  onChange(ids: string[]): void
  /** Whatever is made with them waits for files that are on their way. */
  onAdding(adding: boolean): void
  title: string
  description: string
  limit?: number
  loading?: boolean
  error?: string | null
  onRetry?(): void
}

/** Chooses images and videos of the library as references. */
export function CreativeAssetPicker(props: CreativeAssetPickerProps) {
  const { assets, selectedIds, onChange, title, description, limit = 20 } = props
  const [open, setOpen] = useState(false)
  const [search, setSearch] = useState('')
  const [kind, setKind] = useState<Kind>('all')
  const media = assets.filter(({ mimeType }) => /^(image|video)\//.test(mimeType))
  const isFull = selectedIds.length >= limit
  const chosen = selectedIds.flatMap(id => media.find(asset => asset.id === id) ?? [])
  return (
    <section aria-label={title} className={styles.picker}>
      <header>
        <div>
          <h3>{title}</h3>
          <p>{description}</p>
        </div>
        <AddFiles
          tooltip="Add files to the library and choose them here"
          onAdded={({ id }) => !isFull && onChange([...selectedIds, id])}
          onAdding={props.onAdding}
        />
        <Button size="small" aria-expanded={open} onClick={() => setOpen(!open)}>
          {open ? 'Done choosing' : 'Choose assets'}
          {chosen.length > 0 && <span className={styles.count}>{chosen.length}</span>}
        </Button>
      </header>
      {chosen.length > 0 ? (
        <ul aria-label="Selected assets" className={styles.chosen}>
          {chosen.slice(0, 5).map(asset => (
            <li key={asset.id} title={asset.title} className={styles.small}>
              <AssetThumb asset={asset} />
            </li>
          ))}
          {chosen.length > 5 && <li>+{chosen.length - 5} more</li>}
          <li>{chosen.length} selected</li>
        </ul>
      ) : (
        <p>No assets selected</p>
      )}
      {open && (
        <>
          <div className={styles.filter}>
            <SearchField
              label="Search assets"
              placeholder="Find an image or video"
              value={search}
              onChange={setSearch}
            />
            <Tabs look="switch" label="Asset type" tabs={KINDS} value={kind} onChange={setKind} />
          </div>
          <Offered {...props} media={media} search={search} kind={kind} isFull={isFull} />
          {isFull && <p>{limit} assets selected. Remove one to choose another.</p>}
        </>
      )}
    </section>
  )
}

interface OfferedProps extends CreativeAssetPickerProps {
  media: MediaRecord[]
  search: string
  kind: Kind
  isFull: boolean
}

function Offered(props: OfferedProps) {
  const { media, search, kind, isFull, selectedIds, onChange, loading, error, onRetry } = props
  const shown = media.filter(
    ({ title, mimeType }) =>
      (kind === 'all' || mimeType.startsWith(`${kind}/`)) &&
      title.toLowerCase().includes(search.trim().toLowerCase()),
  )
  if (loading) return <LoadingIndicator compact label="Loading assets…" />
  if (error) return <Failed error={error} retry={onRetry} />
  if (!media.length)
    return (
      <p>
        No images or footage in{' '}
        <Link to="/assets" className={words.link}>
          Assets
        </Link>{' '}
        yet.
      </p>
    )
  if (!shown.length) return <p>No assets match this search.</p>
  return (
    <div className={styles.grid}>
      {shown.map(asset => {
        const { id, title, mimeType, createdAt } = asset
        const isChosen = selectedIds.includes(id)
        const isVideo = mimeType.startsWith('video/')
        const added = formatDateTime(createdAt)
        return (
          <label key={id} title={`${title} · ${added}`}>
            <input
              type="checkbox"
              aria-label={`Select ${title}, ${isVideo ? 'video' : 'image'}, added ${added}`}
              checked={isChosen}
              disabled={!isChosen && isFull}
              onChange={() =>
                onChange(isChosen ? selectedIds.filter(one => one !== id) : [...selectedIds, id])
              }
            />
            <span className={styles.frame}>
              <AssetThumb asset={asset} />
              {isVideo && <Film size={14} aria-hidden="true" className={styles.film} />}
              {isChosen && <Check size={14} aria-hidden="true" className={styles.check} />}
            </span>
            <b>{title}</b>
            <small>{`${isVideo ? 'Video' : 'Image'} · ${added}`}</small>
          </label>
        )
      })}
    </div>
  )
}
