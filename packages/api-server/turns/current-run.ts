import type { CurrentRun } from '../conversations/records.ts'
import type { Store } from '../store/store.ts'
import type { RunRow } from './run.ts'

export const lastRun = (store: Store, conversationId: string) =>
  store.get<RunRow>(
    'SELECT * FROM runs WHERE conversation_id = ? ORDER BY rowid DESC LIMIT 1',
    conversationId,
  )

export function currentRun(store: Store, conversationId: string): CurrentRun | null {
  const run = lastRun(store, conversationId)
  return run
    ? {
        id: run.id,
        status: run.status,
        errorMessage: run.error,
        finishedAt: run.finished_at,
        capabilities: { model: run.model },
      }
    : null
}

export const wasStopped = (store: Store, conversationId: string) =>
  currentRun(store, conversationId)?.status === 'Stopped'
