// An open room hears of its own changes twice: by its own stream and by the workspace's. It is read again for the first.
import type { QueryClient } from '@tanstack/react-query'

type Stream = 'room' | 'workspace'

const told = new WeakMap<QueryClient, Map<string, { by: Stream; seq: number }>>()

/** False when the other stream has told of the same change. */
export function isNews(queryClient: QueryClient, by: Stream, conversationId: string, seq: number): boolean {
  const last = told.get(queryClient) ?? new Map<string, { by: Stream; seq: number }>()
  told.set(queryClient, last)
  const before = last.get(conversationId)
  if (before && before.by !== by && before.seq === seq) return false
  last.set(conversationId, { by, seq })
  return true
}
