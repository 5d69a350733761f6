import type { EffortLevel } from '@quorvane/api-server'
import { useEffect, useRef, useState } from 'react'
import { useCommandHost } from '../../../conversation/composer/command-host.ts'
import { useRoomSending } from '../../../conversation/composer/room-sending.ts'
import { useComposerDraft } from '../../../conversation/drafts/composer-draft.ts'
import type { MissionDetail } from '../../../data/initiative-room.model.ts'
import { useMissionActions } from '../../../data/initiatives.data.ts'
import { isDiscussion } from '../../../data/initiatives.model.ts'
import { failureMessage } from '../../../lib/errors.ts'
import { type Device, switchOffer } from './device-offer.ts'

const CONTINUE = 'Continue from where the last turn stopped.'

interface Offer {
  device: Device
  message: string
  missionId: string
  /** What was refused, and is to be done there. */
  of: 'send' | 'resend'
}

/** All that the founder says in a room. It stays while the room moves on to another initiative. */
export function useRoomComposing(missionId: string, mission: MissionDetail | null, toEnd: () => void) {
  const actions = useMissionActions()
  const draft = useComposerDraft('mission', missionId)
  const [offered, setOffer] = useState<Offer | null>(null)
  const offer = offered?.missionId === missionId ? offered : null
  const { commands, levels, host } = useCommandHost({
    conversationId: missionId,
    typed: draft.value,
    author: mission?.author,
    setModel: model => actions.setModel(missionId, model),
    setEffort: effort => actions.setEffort(missionId, effort),
  })
  const readOnly = Boolean(mission?.closed && isDiscussion(mission.surface))

  const room = useRoomSending({
    draft,
    conversationId: missionId,
    host,
    deliver: (text, mediaIds) => actions.send(missionId, text, mediaIds),
    // Into the draft of this conversation, whichever is open by then.
    halt: async () => draft.takeBack(await actions.stop(missionId)),
    blocked: !mission || readOnly,
    onSending() {
      setOffer(null)
      toEnd()
    },
    onRefused(cause, of) {
      const found = switchOffer(cause)
      setOffer(found && { ...found, missionId, of })
      return found !== null
    },
  })
  const retryTurn = () => room.resend(CONTINUE)

  // After a wait only what the room is by then may be used; null once the founder has left it.
  const now = useRef<{ missionId: string; send(): unknown; retryTurn(): unknown } | null>(null)
  useEffect(() => {
    now.current = { missionId, send: room.send, retryTurn }
    return () => {
      now.current = null
    }
  })

  async function continueElsewhere() {
    if (!offer || room.sending || actions.switchingDevice) return
    room.setError(null)
    const here = () => (now.current?.missionId === missionId ? now.current : null)
    try {
      await actions.switchDevice(missionId, offer.device)
    } catch (cause) {
      if (here()) room.setError(failureMessage(cause, 'Could not continue there.'))
      return
    }
    const current = here()
    if (!current) return
    setOffer(null)
    if (offer.of === 'send') current.send()
    else current.retryTurn()
  }

  /** Something else that the composer offers; its failure shows there. */
  async function change(work: Promise<unknown>, fallback: string) {
    room.setError(null)
    try {
      await work
    } catch (cause) {
      if (now.current?.missionId === missionId) room.setError(failureMessage(cause, fallback))
    }
  }

  return {
    ...room,
    readOnly,
    levels,
    commands,
    offer,
    dropOffer: () => setOffer(null),
    continueElsewhere,
    switchingDevice: actions.switchingDevice,
    retryTurn,
    withdrawing: actions.withdrawing,
    withdraw: (messageId: string) => change(actions.withdraw(missionId, messageId), 'Remove failed'),
    chooseModel: (model: string) =>
      change(actions.setModel(missionId, model), 'The model could not be changed.'),
    chooseEffort: (effort: EffortLevel | null) =>
      change(actions.setEffort(missionId, effort), 'The effort could not be changed.'),
  }
}
export type RoomComposing = ReturnType<typeof useRoomComposing>
