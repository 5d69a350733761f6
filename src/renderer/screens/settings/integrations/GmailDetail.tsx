import { useState } from 'react'
import { FormDialog } from '../../../components/FormDialog.tsx'
import { TextField } from '../../../components/fields/TextField.tsx'
import { useConnectedIntegration } from '../../../data/connected-integration.data.ts'
import { useAttempt } from '../../../lib/attempt.ts'
import { ConnectedService } from './ConnectedService.tsx'
import { ConnectionDetail } from './ConnectionDetail.tsx'
import { useConnectionChanges } from './integrations.data.ts'
import { SupportSetting } from './SupportSetting.tsx'

/** The mailbox from which drafts to leads are sent, and to which customers may write. */
export function GmailDetail() {
  const read = useConnectedIntegration('gmail')
  const { checkGmail, removeGmail } = useConnectionChanges()
  return (
    <ConnectionDetail
      {...read}
      connect="Connect Gmail"
      why="Send your drafts to leads from your own address, and find their replies. Customers’ letters can become cases. Nothing goes out before you press Send."
      connected={(connection, edit) => (
        <ConnectedService
          name="Gmail"
          connection={connection}
          label={connection.metadata.email}
          note="With an app password, which is never shown again"
          onEdit={edit}
          onCheck={checkGmail}
          onDisconnect={removeGmail}
          afterwards="Its app password is deleted here. Drafts stay with their leads, cases stay here, and nothing changes in your mailbox."
          settings={<SupportSetting source="gmail" />}
        />
      )}
      dialog={close => <MailboxDialog email={read.connection?.metadata.email ?? ''} onClose={close} />}
    />
  )
}

/** The password is entered once and never comes back. */
function MailboxDialog({ email: known, onClose }: { email: string; onClose(): void }) {
  const [email, setEmail] = useState(known)
  const [password, setPassword] = useState('')
  const { saveGmail } = useConnectionChanges()
  const { busy, failure, attempt } = useAttempt()
  async function save() {
    await saveGmail({ email: email.trim(), password })
    onClose()
  }
  return (
    <FormDialog
      title={known ? 'Change the mailbox' : 'Connect Gmail'}
      description="Quorvane signs in once before anything is saved, and sends nothing."
      submitLabel={known ? 'Check and save' : 'Check and connect'}
      busyLabel="Checking…"
      incomplete={!email.trim() || !password.trim()}
      changed={email !== known || Boolean(password)}
      busy={busy}
      error={failure}
      onSubmit={() => void attempt(save, 'Gmail could not be connected.')}
      onClose={onClose}
    >
      <TextField
        label="Address"
        type="email"
        autoComplete="off"
        value={email}
        onChange={event => setEmail(event.target.value)}
      />
      <TextField
        label="App password"
        type="password"
        autoComplete="new-password"
        hint="Make one in your Google account under Security → App passwords; it needs 2-Step Verification. It is kept encrypted and never shown again."
        value={password}
        onChange={event => setPassword(event.target.value)}
      />
    </FormDialog>
  )
}
