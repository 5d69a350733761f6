import type { LinearConnection } from '@quorvane/api-server'
import { Link } from 'react-router'
import { Button } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { Setting, SettingList } from '../../../components/layout/SettingList.tsx'
import { useConnectedIntegration } from '../../../data/connected-integration.data.ts'
import { ConnectionDetail } from './ConnectionDetail.tsx'
import { Disconnect } from './Disconnect.tsx'
import { useConnectionChanges } from './integrations.data.ts'
import styles from './integrations.module.css'
import { KeyDialog } from './KeyDialog.tsx'
import { LastCheck } from './LastCheck.tsx'

/** Linear, from which issues are copied into Product. */
export function LinearDetail() {
  const read = useConnectedIntegration('linear')
  const { saveLinear } = useConnectionChanges()
  return (
    <ConnectionDetail
      {...read}
      connect="Connect Linear"
      why="Copy issues from Linear into Product. Quorvane only reads them there."
      connected={(connection, edit) => <Connected connection={connection} onEdit={edit} />}
      dialog={close => (
        <KeyDialog
          name="Linear"
          isConnected={read.connection !== null}
          description="Linear is asked which teams the key reaches before anything is saved."
          placeholder="lin_api_…"
          hint="Make one in Linear under Settings → Security & access. It needs to read only, and you can limit it to some teams."
          onSave={saveLinear}
          onClose={close}
        />
      )}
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
