import { Button, LinkButton } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { TopBar } from '../../../components/layout/TopBar.tsx'
import { displayCase } from '../../../lib/display-case.ts'
import type { ObservationRoomState } from './use-room.ts'

export const BACK = { to: '/observe', label: 'Observe' }

export function RoomBar({ room, onEnd }: { room: ObservationRoomState; onEnd(): void }) {
  const { record, working, checking, sending, stopping, changing, canCheck, ended, selected, act } = room
  const { id, config } = record
  const { status } = config.observation
  const edit = `/observe/${id}/edit`
  return (
    <TopBar
      back={BACK}
      title={config.name}
      right={
        <>
          {!ended && (
            <Button variant="quiet" disabled={changing} onClick={onEnd}>
              End
            </Button>
          )}
          {status === 'active' && (
            <Button variant="quiet" disabled={changing} onClick={() => act(() => room.setStatus('paused'))}>
              Pause
            </Button>
          )}
          {status === 'paused' && (
            <Button disabled={changing} onClick={() => act(() => room.setStatus('active'))}>
              Resume
            </Button>
          )}
          {!ended && <LinkButton to={edit}>Edit</LinkButton>}
          {(working || sending || checking) && (
            <Button variant="danger" busy={stopping} busyLabel="Stopping…" onClick={() => act(room.stop)}>
              Stop check
            </Button>
          )}
          {status === 'planned' && (
            <LinkButton to={edit} variant="primary">
              Set up and start
            </LinkButton>
          )}
          {canCheck && (
            <Button
              variant="primary"
              disabled={working || changing || sending}
              busy={checking}
              busyLabel="Starting…"
              onClick={() => act(() => room.check(selected.length ? { measureIds: selected } : {}))}
            >
              Check now
            </Button>
          )}
        </>
      }
    >
      <Chip>{displayCase(status)}</Chip>
    </TopBar>
  )
}
