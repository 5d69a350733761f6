/*
 * Shows one codebase with its theme sources, and offers to extract a theme from it or to change
 * those sources. It keeps no state: the record says what is available, the drawer says whether a
 * run is under way, and the callbacks pass the codebase's id to the shared actions.
 */
import type { ThemeCodebase } from '@shared/studio/theme.ts'
import { Button } from '../../../components/Button.tsx'
import { ThemeSourceControls } from '../../../components/ThemeSourceControls.tsx'
import { counted } from '../../../lib/counted.ts'
import styles from './theme.module.css'
import type { ThemeActions } from './theme-actions.ts'

interface Props {
  codebase: ThemeCodebase
  /**
   * Blocks extracting, adding and removing alike while a theme is being read or changed.
   */
  running: boolean
  actions: ThemeActions
}

export function CodebaseRow({ codebase, running, actions }: Props) {
  const { id, name, available, themeSources } = codebase
  // An empty list counts as whole, since every holds for no elements. That keeps "Source missing"
  // away from a codebase without sources, while the separate length check keeps Extract disabled.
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
      {available && themeSources.length === 0 && (
        <>
          <p className={styles.warning}>Choose theme sources first</p>
          <p className={styles.quiet}>
            These are the files that hold its colours and type, such as stylesheets.
          </p>
        </>
      )}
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
