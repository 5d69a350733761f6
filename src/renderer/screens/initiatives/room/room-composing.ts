import type { EffortLevel } from '@quorvane/api-server'
import { isDiscussion } from '@quorvane/operating-contracts'
import { useCommandHost } from '../../../conversation/composer/command-host.ts'
import { useMovableSending } from '../../../conversation/composer/device-offer.ts'
import { useComposerDraft } from '../../../conversation/drafts/composer-draft.ts'
import { useWithPicked } from '../../../conversation/prompts/prompt-answer.ts'
import type { MissionDetail } from '../../../data/initiative-room.model.ts'
import { useMissionActions } from '../../../data/initiatives.data.ts'

const CONTINUE = 'Continue from where the last turn stopped.'

/** All that the founder says in a room. It stays while the room moves on to another initiative. */
export function useRoomComposing(missionId: string, mission: MissionDetail | null, toEnd: () => void) {
  const actions = useMissionActions()
  const draft = useComposerDraft('mission', missionId)
  const { commands, levels, host } = useCommandHost({
    conversationId: missionId,
    typed: draft.value,
    author: mission?.author,
    setModel: model => actions.setModel(missionId, model),
    setEffort: effort => actions.setEffort(missionId, effort),
  })
  const readOnly = Boolean(mission?.closed && isDiscussion(mission.surface))

  // What its Builds ask, they alone hear.
  const withPicked = useWithPicked(mission?.pendingPrompts.filter(({ build }) => !build))
  const room = useMovableSending(actions, {
    draft,
    conversationId: missionId,
    host,
    deliver: (text, mediaIds) => withPicked(text, words => actions.send(missionId, words, mediaIds)),
    // Into the draft of this conversation, whichever is open by then.
    halt: async () => draft.takeBack(await actions.stop(missionId)),
    blocked: !mission || readOnly,
    onSending: toEnd,
  })

  return {
    ...room,
    readOnly,
    levels,
    commands,
    retryTurn: () => room.resend(CONTINUE),
    withdrawing: actions.withdrawing,
    withdraw: (messageId: string) => room.change(actions.withdraw(missionId, messageId), 'Remove failed'),
    chooseModel: (model: string) =>
      room.change(actions.setModel(missionId, model), 'The model could not be changed.'),
    chooseEffort: (effort: EffortLevel | null) =>
      room.change(actions.setEffort(missionId, effort), 'The effort could not be changed.'),
  }
}
export type RoomComposing = ReturnType<typeof useRoomComposing>
