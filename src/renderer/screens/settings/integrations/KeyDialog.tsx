import { type ReactNode, useState } from 'react'
import { FormDialog } from '../../../components/FormDialog.tsx'
import { TextField } from '../../../components/fields/TextField.tsx'
import { useAttempt } from '../../../lib/attempt.ts'

interface KeyDialogProps {
  /** The service's, as in "Connect Linear". */
  name: string
  isConnected: boolean
  /** What the service is asked before anything is saved. */
  description: string
  placeholder: string
  /** Where the founder gets a key, and what it needs to be allowed. */
  hint: string
  /** What else tells where to read, and whether it is filled in. */
  more?: { fields: ReactNode; isComplete: boolean }
  onSave(key: string): Promise<unknown>
  onClose(): void
}

/** A service that is connected by one key, which is entered once and never comes back. */
export function KeyDialog(props: KeyDialogProps) {
  const { name, isConnected, description, placeholder, hint, more, onSave, onClose } = props
  const [key, setKey] = useState('')
  const { busy, failure, attempt } = useAttempt()
  return (
    <FormDialog
      title={isConnected ? `Change the ${name} key` : `Connect ${name}`}
      description={description}
      submitLabel={isConnected ? 'Check and save' : 'Check and connect'}
      busyLabel="Checking…"
      incomplete={!key.trim() || more?.isComplete === false}
      changed={Boolean(key)}
      busy={busy}
      error={failure}
      onSubmit={() => void attempt(() => onSave(key).then(onClose), `${name} could not be connected.`)}
      onClose={onClose}
    >
      {more?.fields}
      <TextField
        label="API key"
        type="password"
        autoComplete="new-password"
        placeholder={placeholder}
        hint={`${hint} It is kept encrypted and never shown again.`}
        value={key}
        onChange={event => setKey(event.target.value)}
      />
    </FormDialog>
  )
}
