import { Download } from 'lucide-react'
import { useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { PopoverPanel } from '../../../components/PopoverPanel.tsx'
import { StudioSelect } from '../../../components/StudioSelect.tsx'
import type { ColorMode } from '../../../lib/color-mode.ts'
import { bridge, safeMessage } from '../studio/bridge.ts'
import styles from './canvas.module.css'

export interface Artboard {
  id: string
  name: string
  width: number
  height: number
}

const FAILED = 'The artboard could not be exported.'

const sizeLabel = ({ width, height }: Artboard, times: number) =>
  `${times}× · ${Math.round(width * times)} × ${Math.round(height * times)} px`

interface ArtboardExportProps {
  projectId: string
  page: Artboard
  /** As the canvas shows it. */
  colorMode?: ColorMode
}

/** Saves one screen as a picture, as its newest saved version draws it. */
export function ArtboardExport({ projectId, page, colorMode }: ArtboardExportProps) {
  const [isOpen, setIsOpen] = useState(false)
  const [scale, setScale] = useState('1')
  const [busy, setBusy] = useState(false)
  const [error, setError] = useState<string | null>(null)

  const save = async () => {
    setBusy(true)
    setError(null)
    try {
      const studio = bridge()
      if (typeof studio.exportArtboard !== 'function')
        throw new Error('Restart Quorvane to enable PNG export.')
      const dark = colorMode === 'dark' ? (['dark'] as const) : []
      const answer = await studio.exportArtboard(projectId, page.id, Number(scale), ...dark)
      if (!answer.ok) throw new Error(answer.error || FAILED)
      if (!answer.cancelled) setIsOpen(false)
    } catch (failure) {
      setError(failure instanceof Error && !failure.message ? FAILED : safeMessage(failure))
    } finally {
      setBusy(false)
    }
  }

  return (
    <PopoverPanel
      label={`Export ${page.name}`}
      className={styles.exportPanel}
      open={isOpen}
      onOpenChange={setIsOpen}
      trigger={
        <Button
          variant="quiet"
          size="small"
          aria-label={`Export ${page.name} as PNG`}
          className={styles.export}
        >
          <Download aria-hidden="true" />
          PNG
        </Button>
      }
    >
      <h2>Export {page.name}</h2>
      <StudioSelect
        ariaLabel="Export resolution"
        fullWidth
        value={scale}
        onChange={setScale}
        disabled={busy}
        options={[1, 2, 3].map(times => ({ value: String(times), label: sizeLabel(page, times) }))}
      />
      {error && <p role="alert">{error}</p>}
      <Button variant="primary" busy={busy} busyLabel="Exporting artboard…" onClick={save}>
        Save PNG
      </Button>
    </PopoverPanel>
  )
}
