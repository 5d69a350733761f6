import type { DiscussionSummary } from '@quorvane/api-server'
import { type FormEvent, useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { TextField } from '../../../components/fields/TextField.tsx'
import { ListRow } from '../../../components/list/ListRow.tsx'
import { useFailure } from '../../../data/drafts/late-failure.ts'
import { formatDate } from '../../../lib/dates.ts'
import { failureMessage } from '../../../lib/errors.ts'
import { useWorkspaceDiscussionActions } from './discussions.data.ts'
import styles from './discussions.module.css'

const BUSY = ['Running', 'Queued', 'AwaitingInput']

export function DiscussionRow({ row }: { row: DiscussionSummary }) {
  const { update, busy: saving } = useWorkspaceDiscussionActions()
  /** The new name as typed; null while the form is closed. */
  const [name, setName] = useState<string | null>(null)
  const [error, setError] = useFailure(`discussion ${row.id}`)
  const atWork = row.pendingPrompts > 0 || BUSY.includes(row.runStatus ?? '')
  const state = row.archived ? 'Closed' : atWork ? 'Active' : 'Open'

  async function change(changed: { title: string } | { archived: boolean }) {
    setError(null)
    try {
      await update({ sessionId: row.id, expectedUpdatedAt: row.updatedAt, ...changed })
      setName(null)
    } catch (cause) {
      setError(failureMessage(cause, 'Discussion could not be saved.'))
    }
  }
  const rename = (event: FormEvent) => {
    event.preventDefault()
    if (name?.trim() && !saving) void change({ title: name })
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
            aria-expanded={name !== null}
            onClick={() => setName(name === null ? row.title : null)}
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
        (name !== null || error) && (
          <>
            {name !== null && (
              <form className={styles.rename} onSubmit={rename}>
                <TextField
                  label="New discussion name"
                  autoFocus
                  maxLength={160}
                  value={name}
                  onChange={event => setName(event.target.value)}
                />
                <Button type="submit" disabled={saving || !name.trim()}>
                  Save name
                </Button>
              </form>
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
