import type { ThemeSource } from '@shared/codebases.ts'
import { Button } from './Button.tsx'
import { Chip } from './Chip.tsx'
import styles from './ThemeSourceControls.module.css'

export interface ThemeSourceControlsProps {
  sources: (Pick<ThemeSource, 'id' | 'kind' | 'relativePath'> & { available: boolean })[]
  addDisabled: boolean
  removeDisabled: boolean
  onAddFiles(): void
  onAddDirectory(): void
  onRemove(sourceId: string): void
}

/** The files and folders that a theme is read from. */
export const ThemeSourceControls = (props: ThemeSourceControlsProps) => (
  <div className={styles.sources}>
    <p className={styles.count}>Theme sources · {props.sources.length}</p>
    {props.sources.map(({ id, kind, relativePath, available }) => (
      <div key={id} className={styles.file}>
        <small>{kind === 'file' ? 'File' : 'Directory'}</small>
        <span title={relativePath}>{relativePath}</span>
        {!available && <Chip tone="crit">Missing</Chip>}
        <Button
          variant="quiet"
          size="small"
          data-tooltip={`Remove ${relativePath} from this source set`}
          disabled={props.removeDisabled}
          onClick={() => props.onRemove(id)}
        >
          Remove
        </Button>
      </div>
    ))}
    <div className={styles.buttons}>
      <Button size="small" disabled={props.addDisabled} onClick={props.onAddFiles}>
        Add files…
      </Button>
      <Button size="small" disabled={props.addDisabled} onClick={props.onAddDirectory}>
        Add directory…
      </Button>
    </div>
  </div>
)
