import { Button } from '../../components/Button.tsx'
import styles from './DeviceOffer.module.css'
import type { MovableSending } from './device-offer.ts'

/** Asks whether to go on on the founder's other device, once the server wants to know. */
export function DeviceOffer({ room }: { room: MovableSending }) {
  if (!room.offer) return null
  const waiting = room.sending || room.stopping || room.switchingDevice
  return (
    <div role="alert" className={styles.offer}>
      <span>{room.offer.message}</span>
      <Button size="small" variant="quiet" disabled={waiting} onClick={room.dropOffer}>
        Not now
      </Button>
      <Button size="small" disabled={waiting} onClick={room.continueElsewhere}>
        {room.offer.label}
      </Button>
    </div>
  )
}
