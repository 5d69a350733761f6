import type { ZernioConnection } from '@quorvane/api-server'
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
import { SocialDestinations } from './SocialDestinations.tsx'

/** The service through which the company publishes, runs ads and answers people on its social networks. */
export function ZernioDetail() {
  const read = useConnectedIntegration('zernio')
  return (
    <ConnectionDetail
      {...read}
      connect="Connect Zernio"
      why="Zernio is the service by which Quorvane reaches Instagram, TikTok, X, LinkedIn and Facebook: posts, ads, comments and messages. You need an account at zernio.com and one key from it; then you sign in to your networks from here."
      connected={(connection, edit) => <Connected connection={connection} onEdit={edit} />}
      dialog={close => <KeyDialog isConnected={read.connection !== null} onClose={close} />}
    />
  )
}

function Connected({ connection, onEdit }: { connection: ZernioConnection; onEdit(): void }) {
  const { state, connectionId, metadata } = connection
  const { checkZernio, removeZernio } = useConnectionChanges()
  return (
    <div className={styles.detail}>
      <SettingList>
        <Setting label="Zernio" note="With an API key, which is never shown again">
          <Chip tone={state === 'ready' ? 'ok' : 'crit'}>{state === 'ready' ? 'Ready' : 'Failed'}</Chip>
          <Button size="small" onClick={onEdit}>
            Change…
          </Button>
        </Setting>
        <LastCheck last={metadata.lastCheck} onCheck={checkZernio} fallback="Zernio could not be checked." />
      </SettingList>
      <SocialDestinations connectionId={connectionId} />
      <Disconnect
        name="Zernio"
        description="Its API key is deleted here. Posts that are scheduled at your networks still go out, and ads that run go on: cancel and pause them first."
        onDisconnect={removeZernio}
        fallback="Zernio could not be disconnected."
      />
    </div>
  )
}

/** The key is entered once and never comes back. */
function KeyDialog({ isConnected, onClose }: { isConnected: boolean; onClose(): void }) {
  const [key, setKey] = useState('')
  const { saveZernio } = useConnectionChanges()
  const { busy, failure, attempt } = useAttempt()
  async function save() {
    await saveZernio(key)
    onClose()
  }
  return (
    <FormDialog
      title={isConnected ? 'Change the Zernio key' : 'Connect Zernio'}
      description="Sign in at zernio.com, make a key under Settings → API keys, and paste it here. Zernio is asked which accounts it reaches before anything is saved."
      submitLabel={isConnected ? 'Check and save' : 'Check and connect'}
      busyLabel="Checking…"
      incomplete={!key.trim()}
      changed={Boolean(key)}
      busy={busy}
      error={failure}
      onSubmit={() => void attempt(save, 'Zernio could not be connected.')}
      onClose={onClose}
    >
      <TextField
        label="API key"
        type="password"
        autoComplete="new-password"
        placeholder="sk_…"
        hint="It is kept encrypted on this computer and never shown again."
        value={key}
        onChange={event => setKey(event.target.value)}
      />
    </FormDialog>
  )
}
