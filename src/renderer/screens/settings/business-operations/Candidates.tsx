import type { OperationCatalog, WorkspaceOperation } from '@quorvane/api-server'
import { useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { SelectField } from '../../../components/fields/SelectField.tsx'
import { TextArea } from '../../../components/fields/TextField.tsx'
import { Failed } from '../../../components/ReadState.tsx'
import { ownDrafts, useOwnDraft } from '../../../data/drafts/own-drafts.ts'
import { failureMessage } from '../../../lib/errors.ts'
import { usePostgresConnections } from '../integrations/integrations.data.ts'
import { useOperatingActions, useOperationCandidates, useWorkspaceOperations } from './operations.data.ts'
import styles from './operations.module.css'

/** What a tool server offers, registered or not. */
export function Candidates({ connectionId }: { connectionId: string }) {
  const { catalog, loading, error, retry } = useOperationCandidates(connectionId)
  const registered = useWorkspaceOperations()
  // What is registered already begins with its own target.
  if (loading || registered.loading) return <p className={styles.quiet}>Reading supported operations…</p>
  if (error || !catalog)
    return <Failed error="Operations could not be read." retry={retry} retryLabel="Try again" />
  if (!catalog.operations.length)
    return <p className={styles.quiet}>This server has no supported operation contracts.</p>
  return catalog.operations.map(candidate => (
    <Candidate
      key={candidate.contract.key}
      connectionId={connectionId}
      connectionRevision={catalog.connectionRevision}
      candidate={candidate}
      existing={registered.items.find(
        ({ definition }) =>
          definition?.connectionId === connectionId && definition.contract.key === candidate.contract.key,
      )}
    />
  ))
}

const EXAMPLE =
  'SELECT u.id AS id, u.email AS label, u.credits AS credits FROM public.users u WHERE u.id = $1::uuid'

interface Target {
  database: string
  statement: string
}
const targets = ownDrafts<Target>('qv:operation-target')

interface CandidateProps {
  connectionId: string
  connectionRevision: string
  candidate: OperationCatalog['operations'][number]
  existing: WorkspaceOperation | undefined
}

/** Binds one offered contract to the place where the record that it changes is read. */
export function Candidate({ connectionId, connectionRevision, candidate, existing }: CandidateProps) {
  const { contract, schemaHash } = candidate
  const { busy, register } = useOperatingActions()
  const databases = usePostgresConnections()
  const draft = useOwnDraft(targets, `${connectionId} ${contract.key}`)
  const target = draft.value ?? {
    database: existing?.target.connectionId ?? '',
    statement: existing?.target.statement ?? '',
  }
  const { database, statement } = target
  const [error, setError] = useState<string | null>(null)
  const ready = databases.items.filter(({ state }) => state === 'ready')
  // A registered database may be out of reach by now.
  const isChosen = ready.some(({ id }) => id === database)

  async function send() {
    setError(null)
    const sent = draft.capture()
    try {
      await register({
        connectionId,
        connectionRevision,
        key: contract.key,
        schemaHash,
        target: { connectionId: database, statement },
        ...(existing && { operationId: existing.operationId, expectedVersionId: existing.versionId }),
      })
      sent.clearIfUnchanged()
    } catch (cause) {
      setError(failureMessage(cause, 'The operation could not be registered.'))
    }
  }
  return (
    <article aria-label={contract.title} className={styles.candidate}>
      <div>
        <b>{contract.title}</b>
        <p className={styles.about}>{contract.description}</p>
      </div>
      <SelectField
        label="Target database"
        value={isChosen ? database : ''}
        onChange={database => draft.write({ ...target, database })}
        options={[
          { value: '', label: 'Choose a database' },
          ...ready.map(({ id, configuration, slug }) => ({ value: id, label: configuration.label || slug })),
        ]}
        hint={
          databases.error ??
          (!databases.loading && !ready.length && 'Connect a Postgres database under Integrations first.')
        }
      />
      <TextArea
        label="Target query"
        className={styles.query}
        placeholder={EXAMPLE}
        hint="$1 is the target ID. Return id and label; other columns show as facts."
        spellCheck={false}
        value={statement}
        onChange={event => draft.write({ ...target, statement: event.target.value })}
      />
      <div className={styles.buttons}>
        <Button disabled={busy || !isChosen || !statement.trim()} onClick={() => void send()}>
          {existing ? 'Verify current contract' : 'Register operation'}
        </Button>
      </div>
      {error && (
        <p role="alert" className={styles.critical}>
          {error}
        </p>
      )}
    </article>
  )
}
