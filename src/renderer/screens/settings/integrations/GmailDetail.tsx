import type { GmailConnection } from '@quorvane/api-server'
import { useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { FormDialog } from '../../../components/FormDialog.tsx'
import { TextField } from '../../../components/fields/TextField.tsx'
import { Setting, SettingList } from '../../../components/layout/SettingList.tsx'
import { useConnectedIntegration } from '../../../data/connected-integration.data.ts'
import { useAttempt } from '../../../lib/attempt.ts'
import { ConnectionDetail } from './ConnectionDetail.tsx'
import { Disconnect } from './Disconnect.tsx'
import { useConnectionChanges } from './integrations.data.ts'
import styles from './integrations.module.css'
import { LastCheck } from './LastCheck.tsx'
import { SupportSetting } from './SupportSetting.tsx'

/** The mailbox from which drafts to leads are sent, and to which customers may write. */
export function GmailDetail() {
  const read = useConnectedIntegration('gmail')
  return (
    <ConnectionDetail
      {...read}
      connect="Connect Gmail"
      why="Send your drafts to leads from your own address, and find their replies. Customers’ letters can become cases. Nothing goes out before you press Send."
      connected={(connection, edit) => <Connected connection={connection} onEdit={edit} />}
      dialog={close => <MailboxDialog email={read.connection?.metadata.email ?? ''} onClose={close} />}
    />
  )
}

function Connected({ connection, onEdit }: { connection: GmailConnection; onEdit(): void }) {
  const { state, metadata } = connection
  const { checkGmail, removeGmail } = useConnectionChanges()
  return (
    <div className={styles.detail}>
      <SettingList>
        <Setting label={metadata.email} note="With an app password, which is never shown again">
          <Chip tone={state === 'ready' ? 'ok' : 'crit'}>{state === 'ready' ? 'Ready' : 'Failed'}</Chip>
          <Button size="small" onClick={onEdit}>
            Change…
          </Button>
        </Setting>
        <LastCheck last={metadata.lastCheck} onCheck={checkGmail} fallback="Gmail could not be checked." />
        <SupportSetting source="gmail" />
      </SettingList>
      <Disconnect
        name="Gmail"
        description="Its app password is deleted here. Drafts stay with their leads, cases stay here, and nothing changes in your mailbox."
        onDisconnect={removeGmail}
        fallback="Gmail could not be disconnected."
      />
    </div>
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
