// When the agent's questions about the company were over. The setup's conversation goes on.
import type { Store } from '../store/store.ts'

export const intakeCompletedAt = (store: Store, id: string): string | null =>
  store.get<{ completed_at: string }>('SELECT completed_at FROM completed_intakes WHERE id = ?', id)
    ?.completed_at ?? null

/** The first completion counts. */
export const completeIntake = (store: Store, { id, workspace_id }: { id: string; workspace_id: string }) =>
  store.run(
    'INSERT OR IGNORE INTO completed_intakes (id, workspace_id, completed_at) VALUES (?, ?, ?)',
    id,
    workspace_id,
    store.now().toISOString(),
  )
