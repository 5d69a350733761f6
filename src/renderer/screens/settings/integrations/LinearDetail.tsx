import type { LinearConnection } from '@quorvane/api-server'
import { useState } from 'react'
import { Link } from 'react-router'
import { Button } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { FormDialog } from '../../../components/FormDialog.tsx'
import { TextField } from '../../../components/fields/TextField.tsx'
import { Setting, SettingList } from '../../../components/layout/SettingList.tsx'
import { useLinearConnection } from '../../../data/linear.data.ts'
import { useAttempt } from '../attempt.ts'
import { ConnectionDetail } from './ConnectionDetail.tsx'
import { Disconnect } from './Disconnect.tsx'
import { useConnectionChanges } from './integrations.data.ts'
import styles from './integrations.module.css'
import { LastCheck } from './LastCheck.tsx'

/** Linear, from which issues are copied into Product. */
export function LinearDetail() {
  const read = useLinearConnection()
  return (
    <ConnectionDetail
      {...read}
      connect="Connect Linear"
      why="Copy issues from Linear into Product. Quorvane only reads them there."
      connected={(connection, edit) => <Connected connection={connection} onEdit={edit} />}
      dialog={close => <KeyDialog isConnected={read.connection !== null} onClose={close} />}
    />
  )
}

function Connected({ connection, onEdit }: { connection: LinearConnection; onEdit(): void }) {
  const { state, metadata } = connection
  const { organization, teams, lastCheck } = metadata
  const { checkLinear, removeLinear } = useConnectionChanges()
  return (
    <div className={styles.detail}>
      <SettingList>
        <Setting label={organization} note="With an API key, which is never shown again">
          <Chip tone={state === 'ready' ? 'ok' : 'crit'}>{state === 'ready' ? 'Ready' : 'Failed'}</Chip>
          <Button size="small" onClick={onEdit}>
            Change…
          </Button>
        </Setting>
        <Setting label="Teams" note={teams.map(team => team.name).join(', ') || 'The key reaches no team.'}>
          {teams.length > 0 && state === 'ready' && (
            <Link to="/product" className={styles.link}>
              Import in Product
            </Link>
          )}
        </Setting>
        <LastCheck last={lastCheck} onCheck={checkLinear} fallback="Linear could not be checked." />
      </SettingList>
      <Disconnect
        name="Linear"
        description="Its API key is deleted. Work that was copied stays in Product, and nothing changes in Linear."
        onDisconnect={removeLinear}
        fallback="Linear could not be disconnected."
      />
    </div>
  )
}

/** The key is entered once and never comes back. */
function KeyDialog({ isConnected, onClose }: { isConnected: boolean; onClose(): void }) {
  const [key, setKey] = useState('')
  const { saveLinear } = useConnectionChanges()
  const { busy, failure, attempt } = useAttempt()
  async function save() {
    await saveLinear(key)
    onClose()
  }
  return (
    <FormDialog
      title={isConnected ? 'Change the Linear key' : 'Connect Linear'}
      description="Linear is asked which teams the key reaches before anything is saved."
      submitLabel={isConnected ? 'Check and save' : 'Check and connect'}
      busyLabel="Checking…"
      incomplete={!key.trim()}
      changed={Boolean(key)}
      busy={busy}
      error={failure}
      onSubmit={() => void attempt(save, 'Linear could not be connected.')}
      onClose={onClose}
    >
      <TextField
        label="API key"
        type="password"
        autoComplete="new-password"
        placeholder="lin_api_…"
        hint="Make one in Linear under Settings → Security & access. It needs to read only, and you can limit it to some teams. It is kept encrypted and never shown again."
        value={key}
        onChange={event => setKey(event.target.value)}
      />
    </FormDialog>
  )
}
