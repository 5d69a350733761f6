import type { Engine } from '../records.ts'
import type { Store } from '../store/store.ts'
import { endTurn } from '../turns/end-turn.ts'
import type { Home } from './runners.ts'

export interface WaitingTurn extends Home {
  id: string
  owner_id: string
  engine: Engine
  kind: string
}

/** Turns that no device has claimed yet, the oldest first; `where` narrows runs (r) and workspaces (w). */
export const waitingTurns = (store: Store, where: string, ...values: string[]): WaitingTurn[] =>
  store.all(
    `SELECT r.id, r.engine, c.kind, w.owner_id, c.device, c.agent_session_device
     FROM runs r JOIN conversations c ON c.id = r.conversation_id JOIN workspaces w ON w.id = r.workspace_id
     WHERE r.status = 'Queued' AND r.finished_at IS NULL AND ${where} ORDER BY r.rowid`,
    ...values,
  )

export const failTurn = (store: Store, runId: string, error: string) =>
  store.write(touch => endTurn(store, touch, runId, { status: 'Failed', error }))
