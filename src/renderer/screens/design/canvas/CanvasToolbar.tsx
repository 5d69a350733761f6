import { Maximize, MousePointerClick } from 'lucide-react'
import { Button } from '../../../components/Button.tsx'
import { Tabs } from '../../../components/Tabs.tsx'
import type { ColorMode } from '../../../lib/color-mode.ts'
import { type Artboard, ArtboardExport } from './ArtboardExport.tsx'
import styles from './toolbar.module.css'

const PRESETS = [1, 0.75, 0.5, 0.25].map(scale => ({ value: String(scale), label: `${scale * 100}%` }))

interface CanvasToolbarProps {
  projectId: string | undefined
  /** The screen that is worked in. */
  active: Artboard | undefined
  colorMode: ColorMode
  zoom: number
  onFit(): void
  onZoom(scale: number): void
  selecting: boolean
  onSelecting: ((on: boolean) => void) | undefined
}

export const CanvasToolbar = (props: CanvasToolbarProps) => (
  <div className={styles.toolbar}>
    <Button variant="quiet" size="small" onClick={props.onFit}>
      <Maximize aria-hidden="true" />
      Fit all
    </Button>
    {props.onSelecting && (
      <Button
        variant="quiet"
        size="small"
        aria-pressed={props.selecting}
        data-tooltip="Select an element"
        onClick={() => props.onSelecting?.(!props.selecting)}
      >
        <MousePointerClick aria-hidden="true" />
        Select
      </Button>
    )}
    {props.projectId && props.active && (
      <ArtboardExport projectId={props.projectId} page={props.active} colorMode={props.colorMode} />
    )}
    <Tabs
      look="switch"
      label="Zoom"
      tabs={PRESETS}
      value={PRESETS.find(({ value }) => Math.abs(Number(value) - props.zoom) < 0.005)?.value ?? ''}
      onChange={value => props.onZoom(Number(value))}
    />
  </div>
)
