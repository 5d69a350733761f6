import { type ConversationRow, conversationById } from '../conversations/conversation.ts'
import { roomOf } from '../conversations/room.ts'
import type { Store } from '../store/store.ts'
import { endTurn } from '../turns/end-turn.ts'
import { DEVICE_BACK, restsOn, resumeTurns } from '../turns/resume-turns.ts'
import { DEVICE_GONE, type RunRow, type TurnEnd } from '../turns/run.ts'
import { hasWaitingWords, takeWords } from '../turns/speak.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import type { DeviceWork } from './device-work.ts'
import { hindrance } from './hindrance.ts'
import { readyTool } from './ready-tool.ts'
import type { TurnRequest } from './records.ts'
import type { DeviceInfo } from './runners.ts'
import { CHANGES_ELSEWHERE, homeOf } from './same-device.ts'
import { turnRequest } from './turn-request.ts'

const end = (store: Store, runId: string, told: TurnEnd) =>
  store.write(touch => void endTurn(store, touch, runId, told))

/** A founder with one agent tool alone is never asked to install another for what Quorvane begins by itself. */
function takeTool(store: Store, { id, engine }: ConversationRow, run: RunRow, probes: DeviceInfo['probes']) {
  const ready = probes[engine]?.state === 'ready' ? null : readyTool(probes)
  if (!ready) return
  // Another agent doesn't know what this one remembers; it is told the history instead.
  store.run(
    'UPDATE conversations SET engine = ?, model = ?, agent_session = NULL WHERE id = ?',
    ready.engine,
    ready.model,
    id,
  )
  store.run('UPDATE runs SET engine = ?, model = ? WHERE id = ?', ready.engine, ready.model, run.id)
}

export const turnWork: DeviceWork<'turn', RunRow, TurnRequest> = {
  kind: 'turn',
  table: 'runs',
  waits: 'Queued',
  taken: 'Running',
  // By their status they are found without a look at all that have ended.
  isOpen: `d.finished_at IS NULL AND d.status IN ('Queued', 'Running', 'AwaitingInput')`,
  needs: 'agent',

  home: (store, run) => homeOf(store, conversationById(store, run.conversation_id)),
  begun(store, touch, run, device) {
    const conversation = conversationById(store, run.conversation_id)
    store.run('UPDATE conversations SET device = ? WHERE id = ?', device.kind, conversation.id)
    if (!conversation.tool_chosen) takeTool(store, conversation, run, device.probes)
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
            reason: told.isOffline && restsOn(store, id) ? DEVICE_GONE : told.reason,
            until: told.until,
            needsSetUp: told.needsSetUp,
            needsOtherModel: told.needsOtherModel,
            isOffline: told.isOffline,
          },
    ),
  lost(store, id) {
    const error = 'The device stopped during this turn.'
    const { trigger_source, status } = store.get<RunRow>('SELECT * FROM runs WHERE id = ?', id)!
    // Work that may itself be what ends the application begins again once, not with every start. What waits for an
    // answer ends nothing.
    const mayBeWhy = trigger_source === DEVICE_BACK && status !== 'AwaitingInput'
    end(store, id, { status: 'Failed', error, ...(!mayBeWhy && { reason: DEVICE_GONE }) })
  },
  unserved(store, run, device) {
    const conversation = conversationById(store, run.conversation_id)
    const { isBound, agent_session_device } = homeOf(store, conversation)
    const why = hindrance(device) ?? (isBound ? CHANGES_ELSEWHERE : null)
    if (!why || roomOf(conversation.kind).waits) return
    store.write(touch => {
      // Only that device takes it up again once it is back.
      if (isBound) store.run('UPDATE runs SET device_id = ? WHERE id = ?', agent_session_device, run.id)
      endTurn(store, touch, run.id, { status: 'Failed', error: why, reason: DEVICE_GONE })
    })
  },
  back: resumeTurns,
  hasWords: (store, run) => hasWaitingWords(store, run.conversation_id),
}
