import type { Store } from './store.ts'

/**
 * The one place that makes a retry harmless: a request key that was answered before gets the same answer, and
 * the change happens once. Without a key it simply happens. Only inside a write.
 */
export function once<Answer>(
  store: Store,
  workspaceId: string,
  procedure: string,
  key: string | undefined,
  change: () => Answer,
): Answer {
  if (!key) return change()
  const earlier = store.get<{ answer: string }>(
    'SELECT answer FROM request_keys WHERE workspace_id = ? AND procedure = ? AND key = ?',
    workspaceId,
    procedure,
    key,
  )
  if (earlier) return JSON.parse(earlier.answer) as Answer
  const answer = change()
  store.insert('request_keys', {
    workspace_id: workspaceId,
    procedure,
    key,
    answer: JSON.stringify(answer),
    created_at: store.now().toISOString(),
  })
  return answer
}
