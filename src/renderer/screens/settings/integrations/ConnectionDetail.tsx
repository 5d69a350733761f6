import { type ReactNode, useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { Empty, ReadState } from '../../../components/ReadState.tsx'
import type { LoadState } from '../../../data/load-state.ts'

interface ConnectionDetailProps<Connection> extends LoadState {
  connection: Connection | null
  /** The button of the first step. */
  connect: string
  /** What the founder has from connecting it. */
  why: ReactNode
  connected(connection: Connection, edit: () => void): ReactNode
  /** Where the key, password or address is entered, for the first time or again. */
  dialog(close: () => void): ReactNode
}

/** An outside service that is connected once: what it is good for until then, how it stands from then on. */
export function ConnectionDetail<Connection>(props: ConnectionDetailProps<Connection>) {
  const { connection, connect, why, connected, dialog, ...read } = props
  const [editing, setEditing] = useState(false)
  const edit = () => setEditing(true)
  const first = (
    <Button variant="primary" onClick={edit}>
      {connect}
    </Button>
  )
  return (
    <>
      <ReadState {...read} empty={!connection && <Empty action={first}>{why}</Empty>}>
        {connection && connected(connection, edit)}
      </ReadState>
      {editing && dialog(() => setEditing(false))}
    </>
  )
}
