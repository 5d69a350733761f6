import type { CompanyMcpConnection } from '@quorvane/api-server'
import { useState } from 'react'
import { FormDialog } from '../../../components/FormDialog.tsx'
import { CheckField } from '../../../components/fields/choices.tsx'
import { TextField } from '../../../components/fields/TextField.tsx'
import { useAttempt } from '../../../lib/attempt.ts'
import { useConnectionChanges } from './integrations.data.ts'

/** The token is entered once and never comes back. */
export function ToolServerDialog({
  connection,
  onClose,
}: {
  connection: CompanyMcpConnection | null
  onClose(): void
}) {
  const saved = connection?.url ?? ''
  const [url, setUrl] = useState(saved)
  const [token, setToken] = useState('')
  const [deletes, setDeletes] = useState(false)
  const { saveToolServer } = useConnectionChanges()
  const { busy, failure, attempt } = useAttempt()
  const keepsToken = Boolean(connection?.hasToken) && url.trim() === saved
  const withoutToken = keepsToken && deletes

  async function save() {
    const given = withoutToken ? null : token.trim()
    await saveToolServer({ url, ...(given !== '' && { token: given }) })
    onClose()
  }
  return (
    <FormDialog
      title={connection ? 'Change the tool server' : 'Connect the tool server'}
      description="The server is asked what it offers before anything is saved."
      submitLabel={connection ? 'Check and save' : 'Check and connect'}
      busyLabel="Checking…"
      incomplete={!url.trim()}
      changed={url !== saved || Boolean(token) || withoutToken}
      busy={busy}
      error={failure}
      onSubmit={() => void attempt(save, 'The server could not be saved.')}
      onClose={onClose}
    >
      <TextField
        label="Address"
        type="url"
        placeholder="https://tools.example.com/mcp"
        spellCheck={false}
        autoComplete="off"
        value={url}
        onChange={event => setUrl(event.target.value)}
      />
      <TextField
        label="Access token"
        type="password"
        autoComplete="new-password"
        placeholder={keepsToken ? 'The saved token stays' : ''}
        hint={
          connection?.hasToken && !keepsToken
            ? 'The saved token belongs to the old address. Enter the one for this address.'
            : 'If the server asks for one. It is kept encrypted and never shown again.'
        }
        disabled={withoutToken}
        value={token}
        onChange={event => setToken(event.target.value)}
      />
      {keepsToken && (
        <CheckField label="Delete the saved token" checked={withoutToken} onChange={setDeletes} />
      )}
    </FormDialog>
  )
}
