import { Pencil, Plus, Trash2 } from 'lucide-react'
import { type MouseEvent, useState } from 'react'
import { Button, IconButton } from '../../../components/Button.tsx'
import { PopoverPanel } from '../../../components/PopoverPanel.tsx'
import { Caret } from '../../../components/StudioSelect.tsx'
import { formatDateTime } from '../../../lib/dates.ts'
import { isDoubleClick } from '../../../lib/double-click.ts'
import type { DesignScreen } from '../design-screen.ts'
import { NameField } from '../projects/NameField.tsx'
import { bridge, safeMessage } from '../studio/bridge.ts'
import { type MenuEntry, pageMenu } from './page-entries.ts'
import styles from './pages.module.css'

const AT_WORK = 'The designer is at work on these pages. Try again once this turn has ended.'
const UNFINISHED =
  'The last design turn was left unfinished. Retry it in the conversation, or go back to a version in History, and try again.'

/** What is being done to a page: named, renamed, or about to be deleted. */
type Doing = { kind: 'create' } | { kind: 'rename' | 'delete'; id: string } | null

export function PagesMenu({ screen }: { screen: DesignScreen }) {
  const { locked } = screen
  const entries = pageMenu(screen.pages, screen.visiblePage)
  const current = entries.find(({ isCurrent }) => isCurrent)
  const [isOpen, setIsOpen] = useState(false)
  if (isOpen && locked) setIsOpen(false)
  return (
    <PopoverPanel
      label="Pages"
      align="start"
      className={styles.menu}
      open={isOpen}
      onOpenChange={setIsOpen}
      // A name that is being typed is put away first.
      onEscapeKeyDown={press => press.target instanceof HTMLInputElement && press.preventDefault()}
      trigger={
        <Button
          className={styles.trigger}
          disabled={locked}
          data-tooltip={
            locked ? 'Return to the page before switching or managing pages' : (current?.name ?? 'Pages')
          }
        >
          <span className={styles.current}>{current?.name ?? 'Pages'}</span> · {entries.length} <Caret />
        </Button>
      }
    >
      <PageList screen={screen} entries={entries} onClose={() => setIsOpen(false)} />
    </PopoverPanel>
  )
}

interface ListProps {
  screen: DesignScreen
  entries: MenuEntry[]
  onClose(): void
}

function PageList({ screen, entries, onClose }: ListProps) {
  const projectId = screen.project?.id ?? ''
  const [doing, setDoing] = useState<Doing>(null)
  const [pending, setPending] = useState(false)
  const [error, setError] = useState<string | null>(null)
  const stop = () => {
    setDoing(null)
    setError(null)
  }

  /** One change at a time, and none that a turn's preparation has overtaken. */
  const change = async (act: () => Promise<string | null>) => {
    if (pending || screen.isLocked()) return
    setPending(true)
    try {
      const refusal = await act()
      const reason = screen.generation.busy ? AT_WORK : screen.project?.draft ? UNFINISHED : refusal
      setError(refusal && reason)
    } catch (failed) {
      // What was typed stays.
      setError(safeMessage(failed))
    } finally {
      setPending(false)
    }
  }
  const create = (name: string) =>
    change(async () => {
      const answer = await bridge().addPage(projectId, name)
      if (!answer.ok) return answer.error || 'Could not create the page.'
      onClose()
      screen.selectPage(answer.pageId, projectId)
      await screen.refresh()
      return null
    })
  const rename = (id: string, name: string) =>
    change(async () => {
      if (!(await bridge().renamePage(projectId, id, name)))
        return 'Could not rename the page. Finish any current draft first.'
      setDoing(null)
      await screen.refresh()
      return null
    })
  const remove = ({ id, memberId }: MenuEntry, press: MouseEvent) => {
    if (isDoubleClick(press)) return
    if (doing?.kind !== 'delete' || doing.id !== id) return setDoing({ kind: 'delete', id })
    void change(async () => {
      const answer = await bridge().deletePage(projectId, memberId)
      if (answer.ok) {
        onClose()
        await screen.refresh()
        return null
      }
      setDoing(null)
      return answer.error || 'Could not delete the page.'
    })
  }

  return (
    <>
      {doing?.kind === 'create' ? (
        <NameField label="Page name" disabled={false} onSave={create} onClose={stop} />
      ) : (
        <Button variant="quiet" className={styles.create} onClick={() => setDoing({ kind: 'create' })}>
          <Plus aria-hidden="true" />
          New blank page
        </Button>
      )}
      <ul>
        {entries.map(entry => (
          <li key={entry.id} className={styles.entry} data-current={entry.isCurrent || undefined}>
            {doing?.kind === 'rename' && doing.id === entry.id ? (
              <NameField
                label="Page name"
                initial={entry.name}
                disabled={false}
                onSave={name => rename(entry.id, name)}
                onClose={stop}
              />
            ) : (
              <>
                <button
                  type="button"
                  aria-current={entry.isCurrent || undefined}
                  className={styles.choose}
                  onClick={() => {
                    if (pending || screen.isLocked()) return
                    screen.selectPage(entry.memberId)
                    onClose()
                  }}
                >
                  <span>
                    {entry.name}
                    {entry.screens !== null && (
                      <small>
                        {' '}
                        · {entry.screens} {entry.screens === 1 ? 'screen' : 'screens'}
                      </small>
                    )}
                  </span>
                  <small>
                    {entry.updatedAt
                      ? `Updated ${formatDateTime(entry.updatedAt)}`
                      : 'Updated time unavailable'}
                  </small>
                </button>
                <IconButton
                  label={`Rename ${entry.name}`}
                  data-tooltip="Rename page"
                  onClick={() => setDoing({ kind: 'rename', id: entry.id })}
                >
                  <Pencil aria-hidden="true" />
                </IconButton>
                {(entry.isNamed || screen.project?.origin === 'import') && (
                  <DeleteButton
                    entry={entry}
                    armed={doing?.kind === 'delete' && doing.id === entry.id}
                    onClick={press => remove(entry, press)}
                  />
                )}
              </>
            )}
          </li>
        ))}
      </ul>
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
    </>
  )
}

interface DeleteProps {
  entry: MenuEntry
  armed: boolean
  onClick(press: MouseEvent): void
}

function DeleteButton({ entry: { name, variant }, armed, onClick }: DeleteProps) {
  const label = variant ? `Delete ${variant} variant of ${name}` : `Delete ${name}`
  if (armed)
    return (
      <Button
        autoFocus
        variant="danger"
        size="small"
        aria-label={label}
        data-tooltip={`Click again to delete ${variant ? `the ${variant} variant` : ''}`.trim()}
        onClick={onClick}
      >
        Delete?
      </Button>
    )
  return (
    <IconButton
      label={label}
      data-tooltip={variant ? `Delete ${variant} variant` : 'Delete page'}
      onClick={onClick}
    >
      <Trash2 aria-hidden="true" />
    </IconButton>
  )
}
