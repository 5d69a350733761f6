// A room in which the server may ask whether to go on on the founder's other device, instead of taking a message.
import { TRPCClientError } from '@trpc/client'
import { useEffect, useRef, useState } from 'react'
import { failureMessage } from '../../lib/errors.ts'
import { type RoomSending, useRoomSending } from './room-sending.ts'

type Device = 'cloud' | 'desktop'

const OFFERS = new Map<unknown, Device>([
  ['SESSION_CAN_CONTINUE_IN_CLOUD', 'cloud'],
  ['SESSION_CAN_CONTINUE_ON_MAC', 'desktop'],
])

const SWITCH_LABEL: Record<Device, string> = {
  cloud: 'Continue in the cloud',
  desktop: 'Continue on this Mac',
}

/** The other device on which a refused message could go on, with the server's own question. */
function switchOffer(error: unknown) {
  if (!(error instanceof TRPCClientError)) return null
  const device = OFFERS.get((error.data as { reason?: unknown } | null)?.reason)
  return device ? { device, label: SWITCH_LABEL[device], message: error.message || 'Continue?' } : null
}

interface Offer extends NonNullable<ReturnType<typeof switchOffer>> {
  conversationId: string
  /** What is to be said there; none for what the composer holds by then. */
  words: string | null
}

interface Switching {
  switchDevice(conversationId: string, device: Device): Promise<unknown>
  switchingDevice: boolean
}

/** `useRoomSending` for a conversation that may move to another device. */
export function useMovableSending(
  { switchDevice, switchingDevice }: Switching,
  sending: Omit<RoomSending, 'onRefused'>,
) {
  const { conversationId } = sending
  const [offered, setOffer] = useState<Offer | null>(null)
  const offer = offered?.conversationId === conversationId ? offered : null
  const room = useRoomSending({
    ...sending,
    onSending() {
      setOffer(null)
      sending.onSending?.()
    },
    onRefused(cause, words) {
      const found = switchOffer(cause)
      setOffer(found && { ...found, conversationId, words })
      return found !== null
    },
  })

  // After a wait only what the room is by then may be used; null once the founder has left it.
  const now = useRef<{ conversationId: string; room: typeof room } | null>(null)
  useEffect(() => {
    now.current = { conversationId, room }
    return () => {
      now.current = null
    }
  })
  const here = () => (now.current?.conversationId === conversationId ? now.current.room : null)

  return {
    ...room,
    offer,
    dropOffer: () => setOffer(null),
    switchingDevice,
    async continueElsewhere() {
      if (!offer || room.sending || switchingDevice) return
      room.setError(null)
      try {
        await switchDevice(conversationId, offer.device)
      } catch (cause) {
        here()?.setError(failureMessage(cause, 'Could not continue there.'))
        return
      }
      const current = here()
      if (!current) return
      setOffer(null)
      if (offer.words === null) current.send()
      else current.resend(offer.words)
    },
  }
}
export type MovableSending = ReturnType<typeof useMovableSending>
