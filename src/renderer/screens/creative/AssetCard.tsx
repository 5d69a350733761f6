import type { CreativeGeneration, MediaRecord } from '@quorvane/api-server'
import { useState } from 'react'
import { Button, LinkButton } from '../../components/Button.tsx'
import { useInlineForm } from '../../components/inline-form.ts'
import { StudioSelect } from '../../components/StudioSelect.tsx'
import { downloadAsset, useCreativeActions } from '../../data/creative.data.ts'
import { useMissions } from '../../data/mission-board.data.ts'
import { formatDateTime } from '../../lib/dates.ts'
import { FramedAsset } from './AssetPreview.tsx'
import styles from './assets.module.css'

export function AssetCard({
  asset,
  generation,
}: {
  asset: MediaRecord
  /** The one that made it. */
  generation: CreativeGeneration | undefined
}) {
  const [downloading, setDownloading] = useState(false)
  const [linking, setLinking] = useState(false)
  const [error, setError] = useState<string | null>(null)
  async function download() {
    setError(null)
    setDownloading(true)
    await downloadAsset(asset).catch(() => setError('The asset could not be downloaded. Refresh and retry.'))
    setDownloading(false)
  }
  const label = generation?.request.campaignLabel
  return (
    <li className={styles.card}>
      <FramedAsset asset={asset} />
      <b title={asset.title}>{asset.title}</b>
      <span className={styles.quiet}>
        {formatDateTime(asset.createdAt)}
        {label && ` · ${label}`}
      </span>
      <div className={styles.actions}>
        <Button
          size="small"
          variant="quiet"
          busy={downloading}
          busyLabel="Downloading…"
          onClick={() => void download()}
        >
          Download
        </Button>
        {generation && (
          <LinkButton
            size="small"
            variant="quiet"
            to={`/assets?generation=${encodeURIComponent(generation.id)}`}
          >
            Details
          </LinkButton>
        )}
        <Button size="small" variant="quiet" aria-expanded={linking} onClick={() => setLinking(!linking)}>
          Link initiative
        </Button>
      </div>
      {linking && <AssetInitiativeLink mediaId={asset.id} onDone={() => setLinking(false)} />}
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
    </li>
  )
}

function AssetInitiativeLink({ mediaId, onDone }: { mediaId: string; onDone(): void }) {
  const initiatives = useMissions().map(({ id, title }) => ({ value: id, label: title }))
  const { link, busy } = useCreativeActions()
  const [chosen, setChosen] = useState('')
  const [error, setError] = useState<string | null>(null)
  const form = useInlineForm<HTMLDivElement>(onDone)
  async function save() {
    setError(null)
    await link(mediaId, chosen).then(onDone, () =>
      setError('The asset could not be linked. Retry after refreshing.'),
    )
  }
  return (
    <div ref={form} className={styles.link}>
      <StudioSelect
        ariaLabel="Link asset to initiative"
        placeholder="Choose an initiative"
        fullWidth
        value={chosen}
        options={initiatives}
        onChange={setChosen}
      />
      <Button size="small" disabled={!chosen} busy={busy} busyLabel="Linking…" onClick={() => void save()}>
        Save link
      </Button>
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
    </div>
  )
}
