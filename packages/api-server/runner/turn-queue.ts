import type { ConversationRow } from '../conversations/conversation.ts'
import { conversationById } from '../conversations/conversation.ts'
import type { Engine } from '../records.ts'
import type { Store } from '../store/store.ts'
import { endTurn, type RunRow } from '../turns/end-turn.ts'
import { touchConversation } from '../turns/touch-conversation.ts'
import type { RunnerWork } from './records.ts'

export type TurnWork = Extract<RunnerWork, { kind: 'turn' }>

type Waiting = ConversationRow & { run_id: string; run_model: string; run_engine: Engine; slug: string }

/** Those of a workspace, or the one of an id. */
export function waitingTurns(store: Store, by: 'workspace_id' | 'id', value: string): TurnWork[] {
  const rows = store.all<Waiting>(
    `SELECT c.*, r.id AS run_id, r.model AS run_model, r.engine AS run_engine, w.slug
     FROM runs r JOIN conversations c ON c.id = r.conversation_id JOIN workspaces w ON w.id = r.workspace_id
     WHERE r.${by} = ? AND r.status = 'Queued' AND r.finished_at IS NULL ORDER BY r.created_at`,
    value,
  )
  return rows.map(row => ({
    kind: 'turn',
    executionId: row.run_id,
    workspaceId: row.workspace_id,
    workspaceSlug: row.slug,
    request: {
      sessionId: row.id,
      conversation: row.kind,
      engine: row.run_engine,
      model: row.run_model,
      effort: row.effort,
      workingDirectory: row.working_directory,
      messages: messagesOf(store, row.run_id),
      resume: row.agent_session,
    },
  }))
}

const messagesOf = (store: Store, runId: string) =>
  store
    .all<{ id: string; content: string; media_ids: string }>(
      'SELECT id, content, media_ids FROM messages WHERE run_id = ? ORDER BY created_at, rowid',
      runId,
    )
    .map(row => ({ id: row.id, content: row.content, mediaIds: JSON.parse(row.media_ids) as string[] }))

export const startedTurn = (store: Store, runId: string, deviceId: string) =>
  store.write(touch => {
    store.run(`UPDATE runs SET status = 'Running', device_id = ? WHERE id = ?`, deviceId, runId)
    const run = store.get<RunRow>('SELECT * FROM runs WHERE id = ?', runId)!
    touchConversation(store, touch, conversationById(store, run.conversation_id))
  })

export const failTurn = (store: Store, runId: string, error: string) =>
  store.write(touch => endTurn(store, touch, runId, { status: 'Failed', error }))
