import type { WorkspaceOperation } from '@quorvane/api-server'
import { useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { Failed } from '../../../components/ReadState.tsx'
import { Section } from '../../../components/Section.tsx'
import { useWorkspace } from '../../../lib/workspace.tsx'
import { Candidates } from './Candidates.tsx'
import { OperationActionReview } from './OperationActionReview.tsx'
import { OperationForm } from './OperationForm.tsx'
import { useOperatingActions, useOperationProposals, useWorkspaceOperations } from './operations.data.ts'
import styles from './operations.module.css'

/** What the founder does with the operations of one company tool server. */
export function ServerOperations({ connectionId }: { connectionId: string }) {
  const workspace = useWorkspace()
  const operations = useWorkspaceOperations()
  const proposals = useOperationProposals()
  const { busy, disable } = useOperatingActions()
  const [adding, setAdding] = useState(false)
  const [error, setError] = useState<string | null>(null)

  async function turnOff({ operationId, versionId }: WorkspaceOperation) {
    setError(null)
    try {
      await disable({ operationId, expectedVersionId: versionId })
    } catch {
      setError('This operation could not be disabled. Refresh and try again.')
    }
  }
  const own = operations.items.filter(({ definition }) => definition?.connectionId === connectionId)
  return (
    <Section
      label="Operations"
      right={
        <Button size="small" onClick={() => setAdding(!adding)}>
          {adding ? 'Done' : 'Add an operation'}
        </Button>
      }
    >
      <div className={styles.operations}>
        {operations.error && (
          <Failed error="Operations could not be loaded." retry={operations.retry} retryLabel="Try again" />
        )}
        {!adding && !operations.loading && !operations.error && own.length === 0 && (
          <p className={styles.quiet}>None yet. Agents can propose only what you add here.</p>
        )}
        {own.map(operation => (
          <Operation
            key={operation.operationId}
            operation={operation}
            busy={busy}
            onDisable={() => void turnOff(operation)}
          />
        ))}
        {adding && (
          <Candidates key={`${workspace?.workspaceId} ${connectionId}`} connectionId={connectionId} />
        )}
        {proposals.error && <Failed error="Proposals could not be loaded." />}
        {proposals.items
          .filter(({ preview }) => preview?.preparation.definition.connectionId === connectionId)
          .map(action => (
            <OperationActionReview
              key={action.id}
              action={action}
              executionEnabled={proposals.executionEnabled}
            />
          ))}
        {error && (
          <p role="alert" className={styles.critical}>
            {error}
          </p>
        )}
      </div>
    </Section>
  )
}

interface OperationProps {
  operation: WorkspaceOperation
  busy: boolean
  onDisable(): void
}

const Operation = ({
  operation: { operationId, versionId, available, definition },
  busy,
  onDisable,
}: OperationProps) => (
  <article aria-label={definition?.contract.title} className={styles.operation}>
    <header>
      <b>{definition?.contract.title}</b>
      {!available && <Chip tone="amb">Unavailable</Chip>}
      {definition?.enabled && (
        <Button size="small" variant="quiet" disabled={busy} onClick={onDisable}>
          Disable operation
        </Button>
      )}
    </header>
    {available && (
      <details>
        <summary>Prepare an action</summary>
        <OperationForm operationId={operationId} versionId={versionId} initial={{}} />
      </details>
    )}
  </article>
)
