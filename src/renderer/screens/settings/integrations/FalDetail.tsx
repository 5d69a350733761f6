import type { FalConnection } from '@quorvane/api-server'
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

/** fal, where videos are generated. */
export function FalDetail() {
  const read = useConnectedIntegration('fal')
  const { saveFal } = useConnectionChanges()
  return (
    <ConnectionDetail
      {...read}
      connect="Connect fal"
      why="Generate videos from a prompt or from your own images. fal bills your account there; nothing is asked for before you approved its estimated cost."
      connected={(connection, edit) => <Connected connection={connection} onEdit={edit} />}
      dialog={close => (
        <KeyDialog
          name="fal"
          isConnected={read.connection !== null}
          description="fal is asked for a price before anything is saved. That costs nothing."
          placeholder="id:secret"
          hint="Make one at fal.ai under Dashboard → Keys, with the scope “API”."
          onSave={saveFal}
          onClose={close}
        />
      )}
    />
  )
}

function Connected({ connection, onEdit }: { connection: FalConnection; onEdit(): void }) {
  const { state, metadata } = connection
  const { checkFal, removeFal } = useConnectionChanges()
  return (
    <div className={styles.detail}>
      <SettingList>
        <Setting label="API key" note="Never shown again">
          <Chip tone={state === 'ready' ? 'ok' : 'crit'}>{state === 'ready' ? 'Ready' : 'Failed'}</Chip>
          <Button size="small" onClick={onEdit}>
            Change…
          </Button>
        </Setting>
        <LastCheck last={metadata.lastCheck} onCheck={checkFal} fallback="fal could not be checked." />
      </SettingList>
      <Disconnect
        name="fal"
        description="Its API key is deleted here. Videos stay in Assets; one that is being made at this moment can be fetched once fal is connected again."
        onDisconnect={removeFal}
        fallback="fal could not be disconnected."
      />
    </div>
  )
}
