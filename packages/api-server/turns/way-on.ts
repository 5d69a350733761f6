// Devices say what happened. What the founder can do then differs from room to room.
import type { ConversationRow } from '../conversations/conversation.ts'
import { roomOf, type WayOn } from '../conversations/room.ts'
import type { Store } from '../store/store.ts'
import { FOLDER_GONE, type TurnEnd } from './run.ts'

/** Of a room in which the founder writes to the agent and chooses its model. */
const BY_MESSAGE: WayOn = {
  again: 'Send a message to go on.',
  withOtherModel: 'Choose another model, then send a message.',
}

type Failed = Omit<Extract<TurnEnd, { status: 'Failed' }>, 'status'>

/** Of a turn that only its device, or a network there, is missing for. */
export const byItself = ({ error, isOffline }: Failed, hasBegun: boolean) =>
  hasBegun && !isOffline
    ? 'Quorvane was closed on the machine that works on this. Once it is open there, all goes on by itself, a few at a time.'
    : `${error} It then begins by itself.`

export function withWayOn(
  store: Store,
  conversation: ConversationRow,
  { error, reason, needsSetUp, needsOtherModel }: Failed,
) {
  // A message alone would fail again: the error says what comes first.
  if (reason === FOLDER_GONE || needsSetUp) return error
  const wayOn = roomOf(conversation.kind).wayOn?.(store, conversation) ?? BY_MESSAGE
  const way = needsOtherModel ? wayOn.withOtherModel : wayOn.again
  return way ? `${error} ${way}` : error
}
