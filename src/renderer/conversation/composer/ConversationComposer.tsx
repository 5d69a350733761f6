import { isUnderWay } from '../../data/conversation.model.ts'
import type { MovableSending } from './device-offer.ts'
import type { Queued } from './QueuedMessages.tsx'
import { RoomComposer, type RoomComposerProps } from './RoomComposer.tsx'

interface Conversation {
  room: MovableSending &
    Pick<RoomComposerProps, 'commands' | 'withdrawing'> & { withdraw(messageId: string): void }
  record: Parameters<typeof isUnderWay>[0] & Pick<Queued, 'queued'>
}

/** The composer of an initiative or a Build: all that it does comes out of their `room`. */
export const ConversationComposer = ({
  room,
  record,
  ...more
}: Conversation & Partial<RoomComposerProps> & Pick<RoomComposerProps, 'placeholder'>) => (
  <RoomComposer
    bare
    value={room.draft.value}
    onChange={room.draft.setValue}
    commands={room.commands}
    running={isUnderWay(record)}
    sending={room.sending}
    stopping={room.stopping}
    queued={record.queued}
    onWithdraw={room.withdraw}
    withdrawing={room.withdrawing}
    canSend={room.canSend}
    onSend={room.send}
    onStop={room.stop}
    onFiles={room.attachments.addShots}
    {...more}
  />
)
