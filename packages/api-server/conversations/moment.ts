import type { Store } from '../store/store.ts'

/**
 * The time of what is said or done next in a conversation. Clocks fall back, but a talk goes on: nothing is stamped
 * before what stands above it, nor with the same time, so screens can put its parts in order.
 */
export function nextMoment(store: Store, conversationId: string): string {
  const { updated_at } = store.get<{ updated_at: string }>(
    'SELECT updated_at FROM conversations WHERE id = ?',
    conversationId,
  )!
  const at = new Date(Math.max(store.now().getTime(), Date.parse(updated_at) + 1)).toISOString()
  store.run('UPDATE conversations SET updated_at = ? WHERE id = ?', at, conversationId)
  return at
}
