import type { DiscussionSummary } from '@quorvane/api-server'
import { type FormEvent, useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { TextField } from '../../../components/fields/TextField.tsx'
import { useInlineForm } from '../../../components/inline-form.ts'
import { ListRow } from '../../../components/list/ListRow.tsx'
import { useFailure } from '../../../data/drafts/late-failure.ts'
import { formatDate } from '../../../lib/dates.ts'
import { failureMessage } from '../../../lib/errors.ts'
import { useWorkspaceDiscussionActions } from './discussions.data.ts'
import styles from './discussions.module.css'

const BUSY = ['Running', 'Queued', 'AwaitingInput']

export function DiscussionRow({ row }: { row: DiscussionSummary }) {
  const { update, busy: saving } = useWorkspaceDiscussionActions()
  const [isRenaming, setIsRenaming] = useState(false)
  const [error, setError] = useFailure(`discussion ${row.id}`)
  const atWork = row.pendingPrompts > 0 || BUSY.includes(row.runStatus ?? '')
  const state = row.archived ? 'Closed' : atWork ? 'Active' : 'Open'

  async function change(changed: { title: string } | { archived: boolean }) {
    setError(null)
    try {
      await update({ sessionId: row.id, expectedUpdatedAt: row.updatedAt, ...changed })
      setIsRenaming(false)
    } catch (cause) {
      setError(failureMessage(cause, 'Discussion could not be saved.'))
    }
  }
  const about = [row.surface === 'company_setup' && 'Workspace intake history', row.lastReply]
  return (
    <ListRow
      to={`/initiatives/${encodeURIComponent(row.id)}`}
      title={row.title}
      detail={about.filter(Boolean).join(' · ')}
      cells={[`${state} · ${formatDate(row.updatedAt)}`]}
      actions={
        <>
          <Button
            variant="quiet"
            size="small"
            disabled={saving}
            aria-expanded={isRenaming}
            onClick={() => setIsRenaming(!isRenaming)}
          >
            Rename
          </Button>
          <Button
            variant="quiet"
            size="small"
            disabled={saving || atWork}
            onClick={() => change({ archived: !row.archived })}
          >
            {row.archived ? 'Reopen' : 'Close'}
          </Button>
        </>
      }
      below={
        (isRenaming || error) && (
          <>
            {isRenaming && (
              <Rename
                title={row.title}
                saving={saving}
                onSave={title => void change({ title })}
                onClose={() => setIsRenaming(false)}
              />
            )}
            {error && (
              <p role="alert" className={styles.error}>
                {error}
              </p>
            )}
          </>
        )
      }
    />
  )
}

interface RenameProps {
  title: string
  saving: boolean
  onSave(title: string): void
  onClose(): void
}

function Rename({ title, saving, onSave, onClose }: RenameProps) {
  const [name, setName] = useState(title)
  const save = (event: FormEvent) => {
    event.preventDefault()
    if (name.trim() && !saving) onSave(name)
  }
  return (
    <form ref={useInlineForm<HTMLFormElement>(onClose)} className={styles.rename} onSubmit={save}>
      <TextField
        label="New discussion name"
        maxLength={160}
        value={name}
        onChange={event => setName(event.target.value)}
      />
      <Button type="submit" disabled={saving || !name.trim()}>
        Save name
      </Button>
    </form>
  )
}
