// What others last told, for when they can't be asked.
import type { Store } from './store.ts'

type Subject = 'outside posts' | 'channels' | 'lacks analytics'

export const lastAnswer = <Answer>(store: Store, workspaceId: string, subject: Subject): Answer | null => {
  const row = store.get<{ answer: string }>(
    'SELECT answer FROM last_answers WHERE workspace_id = ? AND subject = ?',
    workspaceId,
    subject,
  )
  return row ? (JSON.parse(row.answer) as Answer) : null
}

/** Only inside a write. */
export const keepAnswer = (store: Store, workspaceId: string, subject: Subject, answer: unknown) =>
  store.run(
    'INSERT OR REPLACE INTO last_answers (workspace_id, subject, answer) VALUES (?, ?, ?)',
    workspaceId,
    subject,
    JSON.stringify(answer),
  )
