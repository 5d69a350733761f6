import type { MissionSummary } from '@quorvane/api-server'
import { isDiscussion } from '@quorvane/operating-contracts'
import { type QueryFunctionContext, skipToken, useQuery } from '@tanstack/react-query'
import { useTRPC, useTRPCClient } from '../lib/api.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { type BoardMission, mapBoardMission } from './initiatives.model.ts'
import { TALK_KEPT_MS } from './known-talk.ts'
import { loadState } from './load-state.ts'
import { readRoom } from './read-room.ts'
import { replaceConversation } from './unanswered-messages.ts'

const NO_MISSIONS: BoardMission[] = []

const onBoard = (rows: MissionSummary[]) =>
  rows.filter(row => !isDiscussion(row.surface)).map(mapBoardMission)

export function useMissionBoard() {
  const workspace = useWorkspace()
  const board = useQuery(
    useTRPC().listMissionBoard.queryOptions(
      workspace ? { workspaceSlug: workspace.workspaceSlug } : skipToken,
      { select: onBoard },
    ),
  )
  return { missions: board.data ?? NO_MISSIONS, ...loadState(board) }
}

export const useMissions = () => useMissionBoard().missions

/** The raw record, as the cache holds it for the room and the shell alike. */
export const useMissionDetail = (id: string | null | undefined) => useQuery(useMissionRead(id))

function useMissionRead(id: string | null | undefined) {
  const client = useTRPCClient()
  const read = useTRPC().getMission.queryOptions(id ? { sessionId: id } : skipToken, {
    structuralSharing: replaceConversation,
    gcTime: TALK_KEPT_MS,
  })
  if (!id) return read
  return {
    ...read,
    queryFn: ({ client: cache, queryKey }: QueryFunctionContext) =>
      readRoom({ cache, queryKey, client, sessionId: id, ask: client.getMission.query }),
  }
}

/** Undefined until it is known, null for an initiative or when the read failed. */
export function useMissionSurface(id: string | null | undefined): string | null | undefined {
  const { data, isError } = useMissionDetail(id)
  if (!data) return isError ? null : undefined
  return data.engineOptions.surface
}
