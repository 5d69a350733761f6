import type { MissionRecord } from '@quorvane/api-server'
import { useMutation, useQueryClient } from '@tanstack/react-query'
import { useMemo } from 'react'
import { type ApiInputs, useTRPC } from '../lib/api.ts'
import { apiErrorMessage, isNotFound } from '../lib/errors.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import type { ShownMessage } from './conversation.model.ts'
import { mapMissionDetail } from './initiative-room.model.ts'
import { loadState } from './load-state.ts'
import { useMissionDetail } from './mission-board.data.ts'
import { useMissionSignals } from './mission-signals.ts'
import { useRefresh } from './refresh.ts'
import { useRequest } from './request.ts'
import { untilAnswered } from './unanswered-messages.ts'
import { pickWorkingDirectory } from './working-directory.ts'

export function useMission(id: string | null | undefined) {
  const trpc = useTRPC()
  const record = useMissionDetail(id)
  useMissionSignals(id, sessionId => trpc.getMission.queryFilter({ sessionId }))
  const mission = useMemo(() => (record.data ? mapMissionDetail(record.data) : null), [record.data])
  const { loading, error, retry } = loadState(record)
  return {
    /** Null, without an error, when there is no such conversation. */
    mission,
    loading: Boolean(id) && loading,
    error: isNotFound(record.error) ? null : error,
    retry,
  }
}

const founderMessage = (content: string, mediaIds: string[]): ShownMessage => {
  const now = new Date()
  return {
    id: `pending-${now.getTime()}`,
    createdAt: now.toISOString(),
    updatedAt: now.toISOString(),
    content,
    role: 'User',
    userId: 'me',
    mediaIds,
    attachmentDetails: [],
    receipt: null,
    pending: true,
  }
}

export type StartSelection = Omit<
  ApiInputs['startMission'],
  'workspaceSlug' | 'objective' | 'discussionRequestId'
>

export function useMissionActions() {
  const trpc = useTRPC()
  const queryClient = useQueryClient()
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const refresh = useRefresh()
  const board = trpc.listMissionBoard.pathFilter()
  const record = (sessionId: string) => trpc.getMission.queryFilter({ sessionId })
  const rereadRecord = (_: unknown, { sessionId }: { sessionId: string }) => refresh(record(sessionId))
  const rereadBoth = (_: unknown, { sessionId }: { sessionId: string }) => refresh(record(sessionId), board)

  const start = useMutation(trpc.startMission.mutationOptions({ onSuccess: () => refresh(board) }))
  const steer = useMutation(trpc.steerMission.mutationOptions({ onSuccess: rereadRecord }))
  const startOnce = useRequest(
    ({ requestId, ...input }: ApiInputs['startMission'] & { requestId?: string }) =>
      start.mutateAsync({ ...input, discussionRequestId: requestId }),
  )
  const steerOnce = useRequest(steer.mutateAsync)
  const close = useMutation(trpc.closeMission.mutationOptions({ onSuccess: rereadBoth }))
  const resolve = useMutation(
    trpc.resolveMission.mutationOptions({
      onSuccess: (_, { sessionId }) => refresh(record(sessionId), board, trpc.listOutcomes.pathFilter()),
    }),
  )
  const closeOnce = useRequest(close.mutateAsync)
  const resolveOnce = useRequest(resolve.mutateAsync)
  const approveDesign = useMutation(
    trpc.approveInitiativeDesign.mutationOptions({ onSuccess: () => refresh(trpc.getMission.pathFilter()) }),
  )
  const retryDesign = useMutation(
    trpc.retryInitiativeDesign.mutationOptions({ onSettled: () => refresh(trpc.getMission.pathFilter()) }),
  )
  const stop = useMutation(
    trpc.stopMission.mutationOptions({
      onSettled: (_, __, { sessionId }) => refresh(record(sessionId), board),
    }),
  )
  const withdraw = useMutation(
    trpc.withdrawMissionMessage.mutationOptions({
      onSettled: (_, __, { sessionId }) => refresh(record(sessionId)),
    }),
  )
  const restartIntake = useMutation(
    trpc.restartWorkspaceSetup.mutationOptions({
      onSuccess: (_, { sessionId }) =>
        refresh(
          record(sessionId),
          board,
          trpc.listCompanyLibrary.pathFilter(),
          trpc.getWorkspaceSetup.pathFilter(),
        ),
    }),
  )
  const restartOnce = useRequest(restartIntake.mutateAsync)
  const setFolder = useMutation(trpc.setInitiativeWorkingFolder.mutationOptions({ onSuccess: rereadRecord }))
  const setModel = useMutation(
    trpc.setMissionModel.mutationOptions({
      onSuccess: (_, { sessionId }) =>
        refresh(record(sessionId), trpc.listSessionCommands.queryFilter({ sessionId })),
    }),
  )
  const setEffort = useMutation(trpc.setMissionEffort.mutationOptions({ onSuccess: rereadRecord }))
  const switchDevice = useMutation(trpc.switchSessionDevice.mutationOptions({ onSuccess: rereadRecord }))

  /** Shows the founder's own message at once; the record's next read brings the server's copy of it. */
  function showMessage(sessionId: string, message: ShownMessage) {
    queryClient.setQueryData(
      trpc.getMission.queryKey({ sessionId }),
      (cached: MissionRecord | undefined) => cached && { ...cached, messages: [...cached.messages, message] },
    )
  }

  return {
    /** The new session's id; null without a workspace to start in. */
    async start(objective: string, selection: StartSelection = {}) {
      if (!workspaceSlug) return null
      return (await startOnce({ ...selection, workspaceSlug, objective })).sessionId
    },
    async send(sessionId: string, content: string, mediaIds: string[] = []) {
      const message = founderMessage(content, mediaIds)
      showMessage(sessionId, message)
      await untilAnswered(message.id, () =>
        steerOnce({ sessionId, content, ...(mediaIds.length > 0 && { mediaIds }) }),
      )
    },
    async close(sessionId: string, outcome?: string) {
      await closeOnce({ sessionId, ...(outcome && { outcome }) })
    },
    resolve: (sessionId: string, verdict: ApiInputs['resolveMission']['verdict'], summary: string) =>
      resolveOnce({ sessionId, verdict, summary }),
    approveDesign: (design: ApiInputs['approveInitiativeDesign']) => approveDesign.mutateAsync(design),
    retryDesign: (jobId: string) => retryDesign.mutate({ jobId }),
    /** The queued messages that the stop discarded, for the composer to take back. */
    stop: async (sessionId: string) => (await stop.mutateAsync({ sessionId })).discarded,
    async withdraw(sessionId: string, messageId: string) {
      await withdraw.mutateAsync({ sessionId, messageId })
    },
    async restartIntake(sessionId: string) {
      if (!workspaceSlug) throw new Error('No workspace selected.')
      return (await restartOnce({ workspaceSlug, sessionId })).sessionId
    },
    async setWorkingFolder(sessionId: string, workingDirectory: string) {
      await setFolder.mutateAsync({ sessionId, workingDirectory })
    },
    async setModel(sessionId: string, model: string) {
      await setModel.mutateAsync({ sessionId, model })
    },
    /** Null lets the host choose. */
    async setEffort(sessionId: string, effort: ApiInputs['setMissionEffort']['effort']) {
      await setEffort.mutateAsync({ sessionId, effort })
    },
    async switchDevice(sessionId: string, device: 'cloud' | 'desktop') {
      await switchDevice.mutateAsync({ sessionId, device })
    },
    pickDirectory: pickWorkingDirectory,
    starting: start.isPending,
    sending: steer.isPending,
    closing: close.isPending,
    resolving: resolve.isPending,
    approvingDesign: approveDesign.isPending,
    retryingDesign: retryDesign.isPending,
    retryDesignError: retryDesign.error ? apiErrorMessage(retryDesign.error) : null,
    stopping: stop.isPending,
    withdrawing: withdraw.isPending,
    restartingIntake: restartIntake.isPending,
    switchingDevice: switchDevice.isPending,
    approveDesignError: approveDesign.error ? apiErrorMessage(approveDesign.error) : null,
  }
}
