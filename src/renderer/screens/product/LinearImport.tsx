import type { LinearConnection, LinearPreview } from '@quorvane/api-server'
import { useState } from 'react'
import { Link } from 'react-router'
import { Button } from '../../components/Button.tsx'
import { CheckField } from '../../components/fields/choices.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { useConnectedIntegration } from '../../data/connected-integration.data.ts'
import { useLinearImport } from '../../data/linear.data.ts'
import { failureMessage } from '../../lib/errors.ts'
import { useScope } from '../../lib/scope.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import styles from './LinearImport.module.css'

/** Copies what the founder picks of Linear's issues. */
export function LinearImport() {
  const workspace = useWorkspace()
  const { connection, loading, error, retry } = useConnectedIntegration('linear')
  return (
    <section aria-label="Import from Linear" className={styles.panel}>
      <p className={styles.note}>
        Copies the selected issues into Product. Linear stays unchanged, and later imports keep the edits you
        make here.
      </p>
      {connection?.state === 'ready' ? (
        <ImportControls key={workspace?.workspaceId} teams={connection.metadata.teams} />
      ) : loading ? (
        <LoadingIndicator compact label="Looking for the Linear connection…" />
      ) : error ? (
        <Failed error={error} retry={retry} />
      ) : (
        <p>
          <Link to="/settings/integrations?open=linear" className={styles.link}>
            Connect and verify Linear teams
          </Link>{' '}
          to import issues.
        </p>
      )}
    </section>
  )
}

const newOperation = () => crypto.randomUUID()
const toggled = (ids: readonly string[], id: string) =>
  ids.includes(id) ? ids.filter(each => each !== id) : [...ids, id]

function ImportControls({ teams }: { teams: LinearConnection['metadata']['teams'] }) {
  const { preview, importSelected } = useLinearImport()
  const isHere = useScope()
  /** Null stands for all of them. */
  const [chosen, setChosen] = useState<readonly string[] | null>(null)
  const [page, setPage] = useState<LinearPreview | null>(null)
  const [selected, setSelected] = useState<readonly string[]>([])
  // Pressed again for the same issues, it is the same import.
  const [operationId, setOperationId] = useState(newOperation)
  const [work, setWork] = useState<'preview' | 'next' | 'import' | null>(null)
  const [failure, setFailure] = useState<string | null>(null)
  const [message, setMessage] = useState<string | null>(null)
  const teamIds = teams.map(team => team.id).filter(id => chosen?.includes(id) ?? true)

  function show(next: LinearPreview | null) {
    setPage(next)
    setSelected([])
    setOperationId(newOperation())
  }
  async function run<Answer>(
    what: NonNullable<typeof work>,
    ask: () => Promise<Answer>,
    take: (answer: Answer) => void,
  ) {
    const stillHere = isHere()
    setWork(what)
    setFailure(null)
    setMessage(null)
    try {
      const answer = await ask()
      if (stillHere()) take(answer)
    } catch (cause) {
      if (stillHere()) setFailure(failureMessage(cause, 'Import failed. Preview again or retry.'))
    } finally {
      if (stillHere()) setWork(null)
    }
  }
  const importPage = ({ connectionRevision }: LinearPreview) =>
    run(
      'import',
      () =>
        importSelected({
          teamIds,
          issueIds: [...selected],
          expectedConnectionRevision: connectionRevision,
          operationId,
        }),
      ({ imported, alreadyImported, rejected }) => {
        setMessage(
          `${imported.length} imported · ${alreadyImported.length} already imported · ${rejected.length} unavailable or unsupported`,
        )
        if (!rejected.length) setSelected([])
      },
    )

  const busy = work !== null
  return (
    <>
      <div className={styles.row}>
        {teams.map(({ id, name }) => (
          <CheckField
            key={id}
            label={`Team ${name}`}
            checked={teamIds.includes(id)}
            disabled={busy}
            onChange={() => {
              setChosen(toggled(teamIds, id))
              show(null)
            }}
          />
        ))}
        <Button
          disabled={busy || !teamIds.length}
          busy={work === 'preview'}
          onClick={() => void run('preview', () => preview(teamIds), show)}
        >
          Preview issues
        </Button>
      </div>
      {page && (
        <>
          {page.issues.length === 0 && <p className={styles.note}>No issues on this page.</p>}
          {page.issues.length > 1 && (
            <CheckField
              label="Select all on this page"
              checked={page.issues.every(({ id }) => selected.includes(id))}
              disabled={busy}
              onChange={all => {
                setSelected(all ? page.issues.map(({ id }) => id) : [])
                setOperationId(newOperation())
              }}
            />
          )}
          <div className={styles.issues}>
            {page.issues.map(({ id, identifier, title, stateType, omittedDescriptionCharacters }) => (
              <CheckField
                key={id}
                aria-label={`Import ${identifier}`}
                label={
                  <>
                    <b>{identifier}</b> · {title}
                  </>
                }
                hint={
                  omittedDescriptionCharacters > 0
                    ? `${stateType} · ${omittedDescriptionCharacters} description characters omitted; full text stays in Linear`
                    : stateType
                }
                checked={selected.includes(id)}
                disabled={busy}
                onChange={() => {
                  setSelected(toggled(selected, id))
                  setOperationId(newOperation())
                }}
              />
            ))}
          </div>
          <div className={styles.row}>
            <Button
              disabled={busy || !selected.length}
              busy={work === 'import'}
              busyLabel="Importing…"
              onClick={() => void importPage(page)}
            >
              Import selected
            </Button>
            {page.nextCursor && (
              <Button
                variant="quiet"
                disabled={busy}
                busy={work === 'next'}
                onClick={() => void run('next', () => preview(teamIds, page.nextCursor), show)}
              >
                Next page
              </Button>
            )}
          </div>
        </>
      )}
      {failure && <Failed error={failure} />}
      {message && <p role="status">{message}</p>}
    </>
  )
}
