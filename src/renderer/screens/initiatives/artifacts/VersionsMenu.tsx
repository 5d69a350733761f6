/*
 * Draws a popover that lists the saved versions of a document, with the document as it stands on
 * top. The parent owns the selection and passes it back in as selectedId; only whether the panel
 * is open is kept here. Each choice runs through pick, which closes the panel and reports an id,
 * or null for Latest.
 */
import type { ArtifactVersion } from '@quorvane/api-server'
import { History } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { useArrowGroup } from '../../../components/arrow-group.ts'
import { Button } from '../../../components/Button.tsx'
import { inline } from '../../../components/markdown/Markdown.tsx'
import { PopoverPanel } from '../../../components/PopoverPanel.tsx'
import { formatDateTime } from '../../../lib/dates.ts'
import { sourceLabel } from './artifact.model.ts'
import styles from './VersionsMenu.module.css'

interface VersionsMenuProps {
  /** When the document was last saved. */
  current: string
  /**
   * Has to arrive newest first: the list is drawn in the order given, under a label that says so.
   */
  versions: ArtifactVersion[]
  /**
   * Null marks Latest as the current entry; an id also changes the words and the look of the
   * trigger.
   */
  selectedId: string | null
  /** Null is the document as it stands. */
  onSelect(versionId: string | null): void
}

export function VersionsMenu({ current, versions, selectedId, onSelect }: VersionsMenuProps) {
  const [open, setOpen] = useState(false)
  const group = useArrowGroup<HTMLDivElement>('down')
  const pick = (versionId: string | null) => {
    setOpen(false)
    onSelect(versionId)
  }
  return (
    <PopoverPanel
      label="Versions"
      open={open}
      onOpenChange={setOpen}
      className={styles.panel}
      trigger={
        <Button className={selectedId ? styles.earlier : undefined}>
          <History aria-hidden="true" />
          {selectedId ? 'Earlier version' : 'Versions'}
          <span className={styles.count}>{versions.length}</span>
        </Button>
      }
    >
      <p className={styles.label}>Versions · newest first</p>
      <div {...group}>
        <Entry selected={!selectedId} onPick={() => pick(null)} title="Latest" at={current} />
        <div className={styles.list}>
          {versions.length === 0 && <p className={styles.none}>No earlier versions</p>}
          {versions.map(({ id, createdAt, source, reason, shortHash }) => (
            <Entry
              key={id}
              selected={id === selectedId}
              onPick={() => pick(id)}
              title={reason ? inline(reason.replace(/\s+/g, ' ')) : <i>no reason recorded</i>}
              at={createdAt}
            >
              · {sourceLabel(source)}
              {shortHash && <code>{shortHash}</code>}
            </Entry>
          ))}
        </div>
      </div>
    </PopoverPanel>
  )
}

interface EntryProps {
  selected: boolean
  onPick(): void
  title: ReactNode
  at: string
  children?: ReactNode
}

/**
 * The negative tabIndex takes each entry out of the Tab order, so the arrow group around them is
 * the way in by keyboard. When not selected, undefined drops aria-current altogether, where false
 * would be written out as "false".
 */
const Entry = ({ selected, onPick, title, at, children }: EntryProps) => (
  <button
    type="button"
    data-stop=""
    tabIndex={-1}
    aria-current={selected || undefined}
    className={styles.entry}
    onClick={onPick}
  >
    <span className={styles.title}>{title}</span>
    <span className={styles.meta}>
      {formatDateTime(at)} {children}
    </span>
  </button>
)
