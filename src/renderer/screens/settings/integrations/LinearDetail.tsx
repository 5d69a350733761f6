import type { LinearConnection } from '@quorvane/api-server'
import { Link } from 'react-router'
import { Setting } from '../../../components/layout/SettingList.tsx'
import { useConnectedIntegration } from '../../../data/connected-integration.data.ts'
import { ConnectedService } from './ConnectedService.tsx'
import { ConnectionDetail } from './ConnectionDetail.tsx'
import { useConnectionChanges } from './integrations.data.ts'
import styles from './integrations.module.css'
import { KeyDialog } from './KeyDialog.tsx'

/** Linear, from which issues are copied into Product. */
export function LinearDetail() {
  const read = useConnectedIntegration('linear')
  const { saveLinear, checkLinear, removeLinear } = useConnectionChanges()
  return (
    <ConnectionDetail
      {...read}
      connect="Connect Linear"
      why="Copy issues from Linear into Product. Quorvane only reads them there."
      connected={(connection, edit) => (
        <ConnectedService
          name="Linear"
          connection={connection}
          label={connection.metadata.organization}
          note="With an API key, which is never shown again"
          onEdit={edit}
          onCheck={checkLinear}
          onDisconnect={removeLinear}
          afterwards="Its API key is deleted. Work that was copied stays in Product, and nothing changes in Linear."
          settings={<Teams connection={connection} />}
        />
      )}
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

const Teams = ({ connection: { state, metadata } }: { connection: LinearConnection }) => (
  <Setting
    label="Teams"
    note={metadata.teams.map(team => team.name).join(', ') || 'The key reaches no team.'}
  >
    {metadata.teams.length > 0 && state === 'ready' && (
      <Link to="/product" className={styles.link}>
        Import in Product
      </Link>
    )}
  </Setting>
)
