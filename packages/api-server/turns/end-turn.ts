import { keepBrief } from '../automations/keep-brief.ts'
import { mayBegin } from '../builds/may-begin.ts'
import { tellInitiative } from '../builds/tell-initiative.ts'
import { conversationById, nameOf } from '../conversations/conversation.ts'
import { routeOf } from '../conversations/rooms.ts'
import { notify, settle } from '../notifications/notify.ts'
import { endOfCheck, isQuiet } from '../observations/end-check.ts'
import type { Engine, RunStatus } from '../records.ts'
import type { Store, Touch } from '../store/store.ts'
import { unlinked } from '../text.ts'
import { COMMAND, startTurn } from './speak.ts'
import { touchCase, touchConversation } from './touch-conversation.ts'

export interface RunRow {
  id: string
  workspace_id: string
  conversation_id: string
  engine: Engine
  model: string
  trigger_source: string | null
  status: RunStatus
  exit_reason: string | null
  error: string | null
  device_id: string | null
  /** What the turn was given, and what it used, as JSON. */
  receipt: string
  tokens: string | null
  created_at: string
  finished_at: string | null
}

export type TurnEnd =
  | { status: 'Completed' }
  | { status: 'Failed'; error: string }
  | { status: 'Stopped'; by: 'founder' | 'close' }

const KIND = { Completed: 'run_finished', Failed: 'run_failed', Stopped: 'run_stopped' } as const
const WORDS = { Completed: '', Failed: 'Failed: ', Stopped: 'Stopped: ' }

/** Ends an open turn once; messages that came meanwhile start the next one, unless the founder stopped it. */
export function endTurn(store: Store, touch: Touch, runId: string, told: TurnEnd): boolean {
  const run = store.get<RunRow>('SELECT * FROM runs WHERE id = ? AND finished_at IS NULL', runId)
  if (!run) return false
  const end = endOfCheck(store, runId, told)
  const at = store.now().toISOString()
  const error = end.status === 'Failed' ? end.error : null
  const reason = end.status === 'Stopped' ? `stopped by ${end.by}` : null
  store.run(
    'UPDATE runs SET status = ?, error = ?, exit_reason = ?, finished_at = ? WHERE id = ?',
    end.status,
    error,
    reason,
    at,
    runId,
  )
  // A command that failed must not come back as words: the next turn would only read it.
  if (end.status === 'Completed' || run.trigger_source === COMMAND)
    store.run('UPDATE messages SET heard = 1 WHERE run_id = ?', runId)
  // Only a turn under way shows what its agent thinks.
  store.run(
    `DELETE FROM conversation_events WHERE conversation_id = ? AND type = 'thinking'`,
    run.conversation_id,
  )
  const conversation = conversationById(store, run.conversation_id)
  touchCase(touch, conversation)
  withdrawPrompts(store, touch, run)
  const isBrief =
    end.status === 'Completed' && keepBrief(store, conversation, runId, lastReply(store, conversation.id))
  if (!(end.status === 'Stopped' && end.by === 'close') && !isQuiet(store, runId, end))
    notify(store, touch, run.workspace_id, {
      kind: KIND[end.status],
      title: `${WORDS[end.status]}${nameOf(conversation)}`,
      body: error ?? firstLine(lastReply(store, conversation.id)),
      route: isBrief ? '/brief' : routeOf(conversation),
    })
  const waiting = store.get(
    'SELECT 1 FROM messages WHERE conversation_id = ? AND queued = 1',
    conversation.id,
  )
  if (waiting && end.status !== 'Stopped' && mayBegin(store, conversation))
    startTurn(store, touch, conversation, 'queued message')
  else {
    touchConversation(store, touch, conversation)
    if (end.status === 'Completed')
      tellInitiative(store, touch, conversation, lastReply(store, conversation.id))
  }
  return true
}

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

/** A reply is Markdown; notifications and lists show one plain line. */
export const firstLine = (reply = '') => unlinked((/\S.*/.exec(reply)?.[0] ?? '').replace(/^#+ |\*\*|`/g, ''))

export const lastReply = (store: Store, conversationId: string) =>
  store.get<{ content: string }>(
    `SELECT content FROM messages WHERE conversation_id = ? AND role = 'Agent' ORDER BY rowid DESC LIMIT 1`,
    conversationId,
  )?.content
