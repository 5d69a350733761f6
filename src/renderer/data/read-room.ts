// How the rooms of initiatives and Builds are read: a long one stands in the cache with its end, until all of it is there.
import type { QueryClient, QueryKey } from '@tanstack/react-query'
import type { useTRPCClient } from '../lib/api.ts'
import { readTalk, type Talk } from './known-talk.ts'

interface RoomRead<Read> {
  cache: QueryClient
  queryKey: QueryKey
  client: ReturnType<typeof useTRPCClient>
  sessionId: string
  ask(input: { sessionId: string; knownUntil?: string }): Promise<Read>
}

export const readRoom = <Read extends Talk>({ cache, queryKey, client, sessionId, ask }: RoomRead<Read>) =>
  readTalk(
    cache.getQueryData<Read>(queryKey),
    knownUntil => ask({ sessionId, ...(knownUntil && { knownUntil }) }),
    {
      ask: earlier => client.getEarlierTalk.query({ sessionId, earlier }),
      show: end => void cache.setQueryData(queryKey, end),
    },
  )
