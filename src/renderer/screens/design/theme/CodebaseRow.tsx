import type { ThemeCodebase } from '@shared/studio/theme.ts'
import { Button } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { counted } from '../../../lib/counted.ts'
import styles from './theme.module.css'
import type { ThemeActions } from './theme-actions.ts'

interface Props {
  codebase: ThemeCodebase
  running: boolean
  actions: ThemeActions
}

export function CodebaseRow({ codebase, running, actions }: Props) {
  const { id, name, available, themeSources } = codebase
  const isWhole = themeSources.every(source => source.available)
  return (
    <article className={styles.codebase}>
      <header>
        <b data-missing={!available || undefined}>
          {name}
          {!available && ' · missing'}
        </b>
        <small>{counted(themeSources.length, 'source')}</small>
        <Button
          size="small"
          disabled={running || !available || themeSources.length === 0 || !isWhole}
          onClick={() => void actions.extract(id)}
        >
          Extract
        </Button>
      </header>
      {available && themeSources.length === 0 && <p className={styles.warning}>Choose theme sources first</p>}
      {available && !isWhole && <p className={styles.missing}>Source missing</p>}
      <ThemeSourceControls
        sources={themeSources}
        addDisabled={running || !available}
        removeDisabled={running}
        onAddFiles={() => void actions.addFiles(id)}
        onAddDirectory={() => void actions.addDirectories(id)}
        onRemove={sourceId => void actions.removeSource(id, sourceId)}
      />
    </article>
  )
}

interface SourcesProps {
  sources: ThemeCodebase['themeSources']
  addDisabled: boolean
  removeDisabled: boolean
  onAddFiles(): void
  onAddDirectory(): void
  onRemove(sourceId: string): void
}

/** The files and folders that a theme is read from. */
export const ThemeSourceControls = (props: SourcesProps) => (
  <div className={styles.sources}>
    <p className={styles.quiet}>Theme sources · {props.sources.length}</p>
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
