import { type ConversationRow, conversationById } from '../conversations/conversation.ts'
import type { Engine } from '../records.ts'
import { Refusal } from '../refusal.ts'
import type { Store } from '../store/store.ts'
import { endTurn, type RunRow } from '../turns/end-turn.ts'
import { takeWords } from '../turns/speak.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import type { TurnRequest } from './records.ts'

export interface WaitingTurn {
  id: string
  owner_id: string
  engine: Engine
  /** Where the agent tool keeps what it remembers of the conversation. */
  session_device: string | null
}

/** Turns that no device has claimed yet, the oldest first; `where` narrows runs (r) and workspaces (w). */
export const waitingTurns = (store: Store, where: string, ...values: string[]): WaitingTurn[] =>
  store.all(
    `SELECT r.id, r.engine, w.owner_id, c.agent_session_device AS session_device
     FROM runs r JOIN conversations c ON c.id = r.conversation_id JOIN workspaces w ON w.id = r.workspace_id
     WHERE r.status = 'Queued' AND r.finished_at IS NULL AND ${where} ORDER BY r.rowid`,
    ...values,
  )

/** Gives a waiting turn to one device; the same device may ask again when the answer got lost. */
export function claimTurn(store: Store, run: RunRow, deviceId: string): TurnRequest {
  return store.write(touch => {
    const waits = run.status === 'Queued' && !run.finished_at
    if (!waits && (run.finished_at || run.device_id !== deviceId))
      throw new Refusal('CONFLICT', 'This turn no longer waits for a device.')
    const conversation = conversationById(store, run.conversation_id)
    if (waits) {
      store.run(`UPDATE runs SET status = 'Running', device_id = ? WHERE id = ?`, deviceId, run.id)
      takeWords(store, run)
      touchConversation(store, touch, conversation)
    }
    return turnRequest(store, run, conversation, deviceId)
  })
}

function turnRequest(
  store: Store,
  run: RunRow,
  conversation: ConversationRow,
  deviceId: string,
): TurnRequest {
  const { slug } = store.get<{ slug: string }>(
    'SELECT slug FROM workspaces WHERE id = ?',
    conversation.workspace_id,
  )!
  return {
    workspaceId: conversation.workspace_id,
    workspaceSlug: slug,
    sessionId: conversation.id,
    conversation: conversation.kind,
    engine: run.engine,
    model: run.model,
    effort: conversation.effort,
    workingDirectory: conversation.working_directory,
    messages: messagesOfTurn(store, run.id),
    resume: conversation.agent_session_device === deviceId ? conversation.agent_session : null,
  }
}

export const messagesOfTurn = (store: Store, runId: string) =>
  store
    .all<{ id: string; content: string; media_ids: string }>(
      `SELECT id, content, media_ids FROM messages WHERE run_id = ? AND role = 'User' ORDER BY rowid`,
      runId,
    )
    .map(row => ({ id: row.id, content: row.content, mediaIds: JSON.parse(row.media_ids) as string[] }))

export const failTurn = (store: Store, runId: string, error: string) =>
  store.write(touch => endTurn(store, touch, runId, { status: 'Failed', error }))
