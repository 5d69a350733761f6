import { conversationById } from '../conversations/conversation.ts'
import { roomOf } from '../conversations/room.ts'
import type { Store } from '../store/store.ts'
import { endTurn } from '../turns/end-turn.ts'
import type { RunRow, TurnEnd } from '../turns/run.ts'
import { hasWaitingWords, takeWords } from '../turns/speak.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import type { DeviceWork } from './device-work.ts'
import { hindrance } from './hindrance.ts'
import type { TurnRequest } from './records.ts'
import { turnRequest } from './turn-request.ts'

const end = (store: Store, runId: string, told: TurnEnd) =>
  store.write(touch => void endTurn(store, touch, runId, told))

export const turnWork: DeviceWork<'turn', RunRow, TurnRequest> = {
  kind: 'turn',
  table: 'runs',
  waits: 'Queued',
  taken: 'Running',
  // By their status they are found without a look at all that have ended.
  isOpen: `d.finished_at IS NULL AND d.status IN ('Queued', 'Running', 'AwaitingInput')`,
  needs: 'agent',

  home: (store, run) => conversationById(store, run.conversation_id),
  begun(store, touch, run, device) {
    const conversation = conversationById(store, run.conversation_id)
    store.run('UPDATE conversations SET device = ? WHERE id = ?', device, conversation.id)
    takeWords(store, run)
    touchConversation(store, touch, conversation)
    roomOf(conversation.kind).turnChanged?.(store, touch, conversation)
  },
  given: turnRequest,
  ended: (store, id, told) =>
    end(
      store,
      id,
      told.kind === 'completed'
        ? { status: 'Completed' }
        : {
            status: 'Failed',
            error: told.message || 'The turn stopped before finishing.',
            reason: told.reason,
          },
    ),
  lost: (store, id) =>
    end(store, id, {
      status: 'Failed',
      error: 'The device stopped during this turn. Send a message to go on.',
    }),
  unserved(store, run, device) {
    const why = hindrance(device)
    if (why && !roomOf(conversationById(store, run.conversation_id).kind).waits)
      end(store, run.id, { status: 'Failed', error: why })
  },
  hasWords: (store, run) => hasWaitingWords(store, run.conversation_id),
}
