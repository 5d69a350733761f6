import type { ConversationMessage } from '@shared/studio/project.ts'
import { queryOptions, skipToken, useQuery, useQueryClient } from '@tanstack/react-query'
import { useCallback, useEffect, useRef } from 'react'
import { bridge } from '../studio/bridge.ts'
import { readAfterChange } from '../studio/read-after-change.ts'

const conversationOf = (projectId: string | null) =>
  queryOptions({
    queryKey: ['studio', 'conversation', projectId],
    queryFn: projectId ? () => bridge().conversation(projectId) : skipToken,
    networkMode: 'always',
    retry: false,
    staleTime: 0,
  })

/** A picture sent with a message; null for one that is damaged or gone. It is read once it is wanted. */
export const useMessageImage = (projectId: string, sha256: string, isWanted: boolean) =>
  useQuery({
    queryKey: ['studio', 'conversation-image', projectId, sha256],
    queryFn: () => bridge().conversationImage(projectId, sha256),
    enabled: isWanted,
    networkMode: 'always',
    retry: false,
    staleTime: 'static',
  })

const NONE: ConversationMessage[] = []

/** What the founder and the author said; read again whenever something of `signs` changed. */
export function useMessages(projectId: string | null, signs: readonly unknown[]) {
  const client = useQueryClient()
  const { data: messages = NONE, isLoading } = useQuery(conversationOf(projectId))
  const reread = useCallback((id: string) => readAfterChange(client, conversationOf(id).queryKey), [client])

  const seen = useRef({ projectId, signs })
  useEffect(() => {
    const before = seen.current
    seen.current = { projectId, signs }
    const isSame = signs.every((sign, index) => sign === before.signs[index])
    if (projectId && projectId === before.projectId && !isSame) void reread(projectId)
  })

  const startAnew = async (id: string) => {
    await bridge().newConversation(id)
    const { queryKey } = conversationOf(id)
    // An answer on its way would bring the old words back.
    await client.cancelQueries({ queryKey })
    client.setQueryData(queryKey, [])
  }
  return { messages, isLoading, reread, startAnew }
}
