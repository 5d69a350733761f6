import type { ConnectedIntegration } from '@quorvane/api-server'
import type { ReactNode } from 'react'
import { Button } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { Setting, SettingList } from '../../../components/layout/SettingList.tsx'
import { Disconnect } from './Disconnect.tsx'
import styles from './integrations.module.css'
import { LastCheck } from './LastCheck.tsx'

interface ConnectedServiceProps {
  /** As in "Disconnect Linear?" */
  name: string
  connection: ConnectedIntegration
  /** What of the service is connected. */
  label: string
  note: ReactNode
  onEdit(): void
  onCheck(): Promise<unknown>
  onDisconnect(): Promise<unknown>
  /** What is lost by disconnecting, and what stays. */
  afterwards: string
  /** The service's own rows. */
  settings?: ReactNode
  /** What stands below the rows. */
  children?: ReactNode
}

/** How an outside service stands, and the ways to change, check and leave it. */
export function ConnectedService(props: ConnectedServiceProps) {
  const { name, connection, label, note, onEdit, onCheck, onDisconnect, afterwards, settings, children } =
    props
  const isReady = connection.state === 'ready'
  return (
    <div className={styles.detail}>
      <SettingList>
        <Setting label={label} note={note}>
          <Chip tone={isReady ? 'ok' : 'crit'}>{isReady ? 'Ready' : 'Failed'}</Chip>
          <Button size="small" onClick={onEdit}>
            Change…
          </Button>
        </Setting>
        <LastCheck
          last={connection.metadata.lastCheck}
          onCheck={onCheck}
          fallback={`${name} could not be checked.`}
        />
        {settings}
      </SettingList>
      {children}
      <Disconnect
        name={name}
        description={afterwards}
        onDisconnect={onDisconnect}
        fallback={`${name} could not be disconnected.`}
      />
    </div>
  )
}
