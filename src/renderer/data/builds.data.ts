/*
 * Reads the list of Builds and a single Build in full, and sends the changes made to them. Records
 * pass through the mappers of the builds model in `select`, so the cache keeps the records as read
 * while components get display rows. The mutations do not edit the cache themselves: when they
 * succeed or settle they refresh the session's record, the lists or both. Starting and steering go
 * through `useRequest`, the others call their mutation directly.
 */
import type { BuildSessionSummary } from '@quorvane/api-server'
import { skipToken, useMutation, useQuery } from '@tanstack/react-query'
import { type ApiInputs, useTRPC, useTRPCClient } from '../lib/api.ts'
import { apiErrorMessage, isNotFound } from '../lib/errors.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { type BuildRow, mapBuildDetail, mapBuildRow } from './builds.model.ts'
import { TALK_KEPT_MS } from './known-talk.ts'
import { loadState } from './load-state.ts'
import { useMissionSignals } from './mission-signals.ts'
import { readRoom } from './read-room.ts'
import { useRefresh } from './refresh.ts'
import { useRequest } from './request.ts'
import { pickWorkingDirectory } from './working-directory.ts'

/**
 * One shared array, so the result keeps its identity while nothing is loaded; a new one on each
 * render would rerun effects and memos that depend on it.
 */
const NO_SESSIONS: BuildRow[] = []
/**
 * Kept at module level because React Query runs `select` again whenever the function itself
 * changes.
 */
const rowsOf = (rows: BuildSessionSummary[]) => rows.map(mapBuildRow)

export function useBuildSessionList(completed = false) {
  const workspace = useWorkspace()
  const list = useQuery(
    useTRPC().listBuildSessions.queryOptions(
      workspace ? { workspaceSlug: workspace.workspaceSlug, completed } : skipToken,
      { select: rowsOf },
    ),
  )
  return { sessions: list.data ?? NO_SESSIONS, ...loadState(list) }
}

export const useBuildSessions = (completed = false) => useBuildSessionList(completed).sessions

export function useBuildSession(id: string | null | undefined) {
  const trpc = useTRPC()
  const client = useTRPCClient()
  const read = trpc.getBuildSession.queryOptions(id ? { sessionId: id } : skipToken)
  // The `queryFn` here replaces the one in `read`, so it has to repeat the `skipToken` for a
  // missing id. `readRoom` gets the cache and the query's own key besides the API call.
  const record = useQuery({
    ...read,
    select: mapBuildDetail,
    gcTime: TALK_KEPT_MS,
    queryFn: id
      ? ({ client: cache, queryKey }) =>
          readRoom({ cache, queryKey, client, sessionId: id, ask: client.getBuildSession.query })
      : skipToken,
  })
  useMissionSignals(id, sessionId => trpc.getBuildSession.queryFilter({ sessionId }))
  // A skipped query stays pending in React Query, so `loading` below also asks for an id;
  // otherwise a screen with no Build chosen could seem to load forever.
  const { loading, error, retry } = loadState(record)
  return {
    /** Null, without an error, when there is no such Build. */
    session: record.data ?? null,
    loading: Boolean(id) && loading,
    error: isNotFound(record.error) ? null : error,
    retry,
  }
}

type BuildInput = ApiInputs['startBuildSession']
/**
 * Leaves out what the actions set themselves, so a selection cannot replace the objective, the
 * task or the workspace.
 */
export type BuildSelection = Omit<
  BuildInput,
  'workspaceSlug' | 'objective' | 'missionId' | 'taskId' | 'requestId'
>
/**
 * Completion has a mutation of its own, which refreshes the lists as well.
 */
export type BuildOptions = Omit<ApiInputs['updateBuildSession'], 'sessionId' | 'completed'>

export function useBuildActions() {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug
  // Matches the list query for every input, so a Build that is completed or reopened is updated in
  // both the open and the completed list.
  const list = trpc.listBuildSessions.pathFilter()
  const record = (sessionId: string) => trpc.getBuildSession.queryFilter({ sessionId })
  // Takes the session id from the mutation's variables, so the Build that was changed is refreshed
  // even if another is on the screen by then.
  const rereadBoth = (_: unknown, { sessionId }: { sessionId: string }) => refresh(record(sessionId), list)

  const start = useMutation(trpc.startBuildSession.mutationOptions({ onSuccess: () => refresh(list) }))
  const steer = useMutation(trpc.steerMission.mutationOptions({ onSuccess: rereadBoth }))
  const startOnce = useRequest(start.mutateAsync)
  const steerOnce = useRequest(steer.mutateAsync)
  const stop = useMutation(
    trpc.stopMission.mutationOptions({
      // Runs after a failure too, since the Build may have moved on by then and the screen should
      // show how it stands.
      onSettled: (_, __, { sessionId }) => refresh(record(sessionId), list),
    }),
  )
  const withdraw = useMutation(
    trpc.withdrawMissionMessage.mutationOptions({
      // Also after a failure, so the queue on the screen is read again. The lists are left alone
      // because their rows hold no queued messages.
      onSettled: (_, __, { sessionId }) => refresh(record(sessionId)),
    }),
  )
  const complete = useMutation(trpc.updateBuildSession.mutationOptions({ onSuccess: rereadBoth }))
  // A second mutation on the same endpoint as `complete`, so that a failed option change does not
  // appear as `completionError`, nor a pending one as `completing`.
  const setOptions = useMutation(
    trpc.updateBuildSession.mutationOptions({
      onSuccess: (_, { sessionId }) =>
        refresh(record(sessionId), trpc.listSessionCommands.queryFilter({ sessionId })),
    }),
  )
  const setEffort = useMutation(
    trpc.setMissionEffort.mutationOptions({ onSuccess: (_, { sessionId }) => refresh(record(sessionId)) }),
  )

  const setFolder = useMutation(trpc.setInitiativeWorkingFolder.mutationOptions({ onSuccess: rereadBoth }))
  const switchDevice = useMutation(trpc.switchSessionDevice.mutationOptions({ onSuccess: rereadBoth }))

  // The one path for a free Build and for a task's Build. Without a workspace it returns before
  // any request is made.
  async function begin(input: Omit<BuildInput, 'workspaceSlug'>) {
    if (!workspaceSlug) return null
    return (await startOnce({ ...input, workspaceSlug })).sessionId
  }

  return {
    /** The new session's id; null without a workspace to start in. */
    start: (objective: string, selection: BuildSelection = {}) => begin({ ...selection, objective }),
    /** Builds a locked top-level task of an initiative. */
    startTaskBuild: (missionId: string, taskId: string, title: string) =>
      begin({ objective: title, missionId, taskId }),
    // With no media the key is left out of the input altogether, because spreading `false` adds
    // nothing.
    async send(sessionId: string, content: string, mediaIds: string[] = []) {
      await steerOnce({ sessionId, content, ...(mediaIds.length > 0 && { mediaIds }) })
    },
    /** The queued messages that the stop discarded, for the composer to take back. */
    stop: async (sessionId: string) => (await stop.mutateAsync({ sessionId })).discarded,
    // Awaited without handing back the answer: the caller learns that it worked, or gets the
    // rejection.
    async withdraw(sessionId: string, messageId: string) {
      await withdraw.mutateAsync({ sessionId, messageId })
    },
    /** Not waited for: a failure shows in `completionError`. */
    setCompleted: (sessionId: string, completed: boolean) => complete.mutate({ sessionId, completed }),
    async setOptions(sessionId: string, options: BuildOptions) {
      await setOptions.mutateAsync({ ...options, sessionId })
    },
    /** Null lets the host choose. */
    async setEffort(sessionId: string, effort: ApiInputs['setMissionEffort']['effort']) {
      await setEffort.mutateAsync({ sessionId, effort })
    },
    async setWorkingFolder(sessionId: string, workingDirectory: string) {
      await setFolder.mutateAsync({ sessionId, workingDirectory })
    },
    async switchDevice(sessionId: string, device: 'cloud' | 'desktop') {
      await switchDevice.mutateAsync({ sessionId, device })
    },
    switchingDevice: switchDevice.isPending,
    pickDirectory: pickWorkingDirectory,
    starting: start.isPending,
    sending: steer.isPending,
    stopping: stop.isPending,
    withdrawing: withdraw.isPending,
    completing: complete.isPending,
    /** Of a session that is no longer shown. */
    forgetCompletion: complete.reset,
    completionError: complete.error ? apiErrorMessage(complete.error) : null,
  }
}
