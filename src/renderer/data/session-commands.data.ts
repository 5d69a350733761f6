import type { SessionCommand, SessionCommands } from '@quorvane/api-server'
import { skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useTRPC } from '../lib/api.ts'
import { apiErrorMessage } from '../lib/errors.ts'
import { useRefresh } from './refresh.ts'
import { useRequest } from './request.ts'

/** Each read has the execution device start the agent's own tool. */
const LIST_STALE_MS = 30_000
const NO_COMMANDS: SessionCommand[] = []

/** A list that could not be read is asked for again at the next slash. */
const staleTime = (query: { state: { data: SessionCommands | undefined } }) =>
  query.state.data?.unavailable ? 0 : LIST_STALE_MS

/** The slash commands of one conversation; `active` once the founder has typed the slash. */
export function useSessionCommands(sessionId: string | null | undefined, active: boolean) {
  const trpc = useTRPC()
  const queryClient = useQueryClient()
  const refresh = useRefresh()
  const list = useQuery(
    trpc.listSessionCommands.queryOptions(sessionId && active ? { sessionId } : skipToken, {
      staleTime,
      retry: false,
    }),
  )
  const onSuccess = (_: unknown, { sessionId: id }: { sessionId: string }) =>
    refresh(
      trpc.listSessionCommands.queryFilter({ sessionId: id }),
      trpc.getMission.queryFilter({ sessionId: id }),
      trpc.getBuildSession.queryFilter({ sessionId: id }),
      trpc.listBuildSessions.pathFilter(),
    )
  const run = useMutation(trpc.runSessionCommand.mutationOptions({ onSuccess }))
  const clear = useMutation(trpc.clearMissionSession.mutationOptions({ onSuccess }))
  const compact = useMutation(trpc.compactMissionSession.mutationOptions({ onSuccess }))

  const runOnce = useRequest(run.mutateAsync)
  const compactOnce = useRequest(compact.mutateAsync)

  const { error } = list
  const failure = error && (error.message ? apiErrorMessage(error) : 'Commands could not be read.')
  return {
    commands: {
      items: list.data?.commands ?? NO_COMMANDS,
      loading: list.isLoading,
      unavailable: list.data?.unavailable ?? failure,
    },
    async load() {
      if (!sessionId) return { items: NO_COMMANDS, unavailable: null }
      const { commands, unavailable } = await queryClient.fetchQuery(
        trpc.listSessionCommands.queryOptions({ sessionId }, { staleTime, retry: false }),
      )
      return { items: commands, unavailable }
    },
    async run(id: string, command: string) {
      await runOnce({ sessionId: id, command })
    },
    async clear(id: string) {
      await clear.mutateAsync({ sessionId: id })
    },
    async compact(id: string) {
      await compactOnce({ sessionId: id })
    },
    running: run.isPending || clear.isPending || compact.isPending,
  }
}
