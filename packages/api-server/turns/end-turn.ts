import { type ConversationRow, conversationById, nameOf } from '../conversations/conversation.ts'
import { roomOf, routeOf } from '../conversations/room.ts'
import { happened } from '../happenings/happening.ts'
import { notify, settle } from '../notifications/notify.ts'
import type { Store, Touch } from '../store/store.ts'
import { firstLine, replyOfTurn } from './last-reply.ts'
import { resumes } from './resume-turns.ts'
import { DEVICE_GONE, type RunRow, type TurnEnd } from './run.ts'
import { COMMAND, hasWaitingAnswer, hasWaitingWords, mayBegin, startTurn } from './speak.ts'
import { touchConversation } from './touch-conversation.ts'
import { byItself, withWayOn } from './way-on.ts'

const KIND = {
  Completed: 'run_finished',
  AwaitingInput: 'reply_pending',
  Failed: 'run_failed',
  Stopped: 'run_stopped',
} as const
const WORDS = { Completed: '', AwaitingInput: '', Failed: 'Failed: ', Stopped: 'Stopped: ' }

/** Ends an open turn once; messages that came meanwhile start the next one, unless the founder stopped it. */
export function endTurn(store: Store, touch: Touch, runId: string, told: TurnEnd): boolean {
  const run = store.get<RunRow>('SELECT * FROM runs WHERE id = ? AND finished_at IS NULL', runId)
  if (!run) return false
  const conversation = conversationById(store, run.conversation_id)
  const room = roomOf(conversation.kind)
  const end = room.endOf?.(store, runId, told) ?? told
  const awaits = run.waits_for_reply || room.awaitsFounder?.(store, conversation)
  const status = end.status === 'Completed' && awaits ? 'AwaitingInput' : end.status
  const at = store.now().toISOString()
  const isCommand = run.trigger_source === COMMAND
  const goesOnLater =
    end.status === 'Failed' && end.reason === DEVICE_GONE && !isCommand && resumes(store, conversation)
  const hasBegun = run.device_id !== null
  const error =
    end.status !== 'Failed'
      ? null
      : goesOnLater
        ? byItself(end, hasBegun)
        : withWayOn(store, conversation, end)
  const reason =
    end.status === 'Stopped' ? `stopped by ${end.by}` : end.status === 'Failed' ? (end.reason ?? null) : null
  store.run(
    'UPDATE runs SET status = ?, error = ?, exit_reason = ?, finished_at = ? WHERE id = ?',
    status,
    error,
    reason,
    at,
    runId,
  )
  // A command that failed must not come back as words: the next turn would only read it.
  if (end.status === 'Completed' || isCommand)
    store.run('UPDATE messages SET heard = 1 WHERE run_id = ?', runId)
  // Only a turn under way shows what its agent thinks.
  store.run(
    `DELETE FROM conversation_events WHERE conversation_id = ? AND type = 'thinking'`,
    run.conversation_id,
  )
  happened(store, touch, 'turn', 'ended', run)
  room.turnChanged?.(store, touch, conversation)
  withdrawPrompts(store, touch, run)
  const { quiet, route } = room.ended?.(store, conversation, run, end) ?? {}
  // Of a turn that no device took, the founder hears that it waits for them.
  if (!(end.status === 'Stopped' && end.by === 'close') && !quiet && !(goesOnLater && hasBegun)) {
    if (room.shownByRun) leadHere(store, conversation, runId)
    notify(store, touch, run.workspace_id, {
      kind: KIND[status],
      title: `${WORDS[status]}${nameOf(conversation)}`,
      body: error ?? firstLine(replyOfTurn(store, run)),
      route: route ?? routeOf(conversation, runId),
      // What stands elsewhere is read there, or here by whoever goes on with it.
      ...((status === 'AwaitingInput' || route) && { waitsFor: conversation.id }),
    })
  }
  // What answers nothing is no reason to go on for an agent that can't without the founder's answer.
  const goesOn = status === 'AwaitingInput' && run.waits_for_reply ? hasWaitingAnswer : hasWaitingWords
  if (goesOn(store, conversation.id) && end.status !== 'Stopped' && mayBegin(store, conversation, true))
    startTurn(store, touch, conversation, 'queued message')
  else {
    touchConversation(store, touch, conversation)
    if (end.status === 'Stopped') store.callDevices({ workspaceId: run.workspace_id, work: runId })
    if (status === 'Completed' || (status === 'Failed' && !goesOnLater))
      room.finished?.(store, touch, conversation, error)
  }
  return true
}

/** Earlier news of the same talk are read with the latest, and told once with it. */
const leadHere = (store: Store, conversation: ConversationRow, runId: string) =>
  store.run(
    `UPDATE notifications SET route = ? WHERE workspace_id = ? AND route IN (
       SELECT ? || '/' || id FROM runs WHERE conversation_id = ?)`,
    routeOf(conversation, runId),
    conversation.workspace_id,
    roomOf(conversation.kind).path,
    conversation.id,
  )

/** Nobody listens any more to the answers that the turn waited for. */
function withdrawPrompts(store: Store, touch: Touch, run: RunRow) {
  const open = store.all<{ id: string }>(
    'SELECT id FROM prompts WHERE run_id = ? AND answered_at IS NULL',
    run.id,
  )
  if (!open.length) return
  store.run(
    'UPDATE prompts SET answered_at = ? WHERE run_id = ? AND answered_at IS NULL',
    store.now().toISOString(),
    run.id,
  )
  settle(store, touch, run.workspace_id, ...open.map(prompt => prompt.id))
  touch({ workspaceId: run.workspace_id, entity: 'action', missionId: run.conversation_id })
}
