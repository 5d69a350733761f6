import type { PostgresConnection } from '@quorvane/api-server'
import { useState } from 'react'
import { FormDialog } from '../../../components/FormDialog.tsx'
import { TextField } from '../../../components/fields/TextField.tsx'
import { useAttempt } from '../../../lib/attempt.ts'
import { useConnectionChanges } from './integrations.data.ts'

/** Adds a database, or renames and moves one. Its address holds a password, so it never comes back. */
export function DatabaseDialog({ database, onClose }: { database?: PostgresConnection; onClose(): void }) {
  const saved = database?.configuration.label ?? ''
  const [label, setLabel] = useState(saved)
  const [address, setAddress] = useState('')
  const { saveDatabase } = useConnectionChanges()
  const { busy, failure, attempt } = useAttempt()
  async function save() {
    await saveDatabase({
      label,
      ...(database && { connectionId: database.id }),
      ...(address.trim() && { address }),
    })
    onClose()
  }
  return (
    <FormDialog
      title={database ? `Change ${saved}` : 'Add a database'}
      description="The database is tried before anything is saved."
      submitLabel={database ? 'Check and save' : 'Check and add'}
      busyLabel="Checking…"
      incomplete={!label.trim() || !(database || address.trim())}
      changed={label !== saved || Boolean(address)}
      busy={busy}
      error={failure}
      onSubmit={() => void attempt(save, 'The database could not be saved.')}
      onClose={onClose}
    >
      <TextField
        label="Name"
        placeholder="Production, read only"
        maxLength={160}
        value={label}
        onChange={event => setLabel(event.target.value)}
      />
      <TextField
        label="Address"
        type="password"
        autoComplete="new-password"
        placeholder={database ? 'The saved address stays' : 'postgres://user:password@host/database'}
        hint="postgres://user:password@host/database, best with a user who may only read. It is kept encrypted and never shown again."
        value={address}
        onChange={event => setAddress(event.target.value)}
      />
    </FormDialog>
  )
}
