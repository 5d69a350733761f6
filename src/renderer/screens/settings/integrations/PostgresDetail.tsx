import type { PostgresConnection } from '@quorvane/api-server'
import { useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { ConfirmDialog } from '../../../components/ConfirmDialog.tsx'
import { Setting, SettingList } from '../../../components/layout/SettingList.tsx'
import { Empty, ReadState } from '../../../components/ReadState.tsx'
import { useAttempt } from '../../../lib/attempt.ts'
import { DatabaseDialog } from './DatabaseDialog.tsx'
import { useConnectionChanges, usePostgresConnections } from './integrations.data.ts'
import styles from './integrations.module.css'

/** The company's databases, from which the records that operations change are read. */
export function PostgresDetail() {
  const { items, loading, error, retry } = usePostgresConnections()
  const [adding, setAdding] = useState(false)
  return (
    <>
      <ReadState
        {...{ loading, error, retry }}
        empty={
          items.length === 0 && (
            <Empty
              action={
                <Button variant="primary" onClick={() => setAdding(true)}>
                  Add a database
                </Button>
              }
            >
              Before an operation changes a customer or a booking, you see the record as it stands now. It is
              read here. Agents can’t look up anything else in it, such as numbers.
            </Empty>
          )
        }
      >
        <div className={styles.detail}>
          <SettingList>
            {items.map(database => (
              <DatabaseRow key={database.id} database={database} />
            ))}
          </SettingList>
          <Button className={styles.add} onClick={() => setAdding(true)}>
            Add a database
          </Button>
        </div>
      </ReadState>
      {adding && <DatabaseDialog onClose={() => setAdding(false)} />}
    </>
  )
}

function DatabaseRow({ database }: { database: PostgresConnection }) {
  const { id, slug, state, configuration, lastCheck } = database
  const { host, port, user } = configuration
  const name = configuration.label || slug
  const { checkDatabase, removeDatabase } = useConnectionChanges()
  const check = useAttempt()
  const removal = useAttempt()
  const [dialog, setDialog] = useState<'change' | 'remove' | null>(null)
  return (
    <Setting
      label={
        <span className={styles.name}>
          {name}{' '}
          <Chip tone={state === 'ready' ? 'ok' : 'crit'}>{state === 'ready' ? 'Ready' : 'Failed'}</Chip>
        </span>
      }
      note={`${configuration.database} on ${host}:${port} as ${user}`}
      failure={check.failure ?? lastCheck.error}
    >
      <Button
        size="small"
        variant="quiet"
        aria-label={`Check ${name}`}
        busy={check.busy}
        onClick={() => void check.attempt(() => checkDatabase(id), 'The database could not be checked.')}
      >
        Check
      </Button>
      <Button size="small" variant="quiet" aria-label={`Change ${name}`} onClick={() => setDialog('change')}>
        Change…
      </Button>
      <Button size="small" variant="quiet" aria-label={`Remove ${name}`} onClick={() => setDialog('remove')}>
        Remove
      </Button>
      {dialog === 'change' && <DatabaseDialog database={database} onClose={() => setDialog(null)} />}
      {dialog === 'remove' && (
        <ConfirmDialog
          title={`Remove ${name}?`}
          description="Operations that read their records here can’t be prepared any more. The database itself stays as it is."
          confirmLabel="Remove"
          busy={removal.busy}
          error={removal.failure}
          onConfirm={() =>
            void removal.attempt(() => removeDatabase(id), 'The database could not be removed.')
          }
          onClose={() => setDialog(null)}
        />
      )}
    </Setting>
  )
}
