import type { LeadChannel } from '@quorvane/api-server'
import { skipToken, useMutation, useQuery } from '@tanstack/react-query'
import { type ApiInputs, useTRPC } from '../lib/api.ts'
import { apiErrorMessage, isPrecondition, placeToSettle } from '../lib/errors.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { loadState } from './load-state.ts'
import { useRefresh } from './refresh.ts'
import { useRequest } from './request.ts'

/** The one read that the whole index is computed from. */
export function useSales() {
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const read = useQuery(
    useTRPC().listSalesRecords.queryOptions(workspaceSlug ? { workspaceSlug } : skipToken, { retry: false }),
  )
  return {
    data: read.data,
    workspaceSlug,
    /** Stays so while a failed read is tried again. */
    isAnswered: read.isFetched,
    ...loadState(read),
  }
}

export function useSalesRecord(recordId: string | null) {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().getSalesRecord.queryOptions(
      workspaceSlug && recordId ? { workspaceSlug, recordId } : skipToken,
      { retry: false },
    ),
  )
  return { data: read.data, ...loadState(read) }
}

const NO_CHANNELS: LeadChannel[] = []

/** Asks the networks; where that fails there is nothing to send on, and the rest of the lead goes on. */
export function useLeadChannels(recordId: string) {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().getLeadChannels.queryOptions(
      workspaceSlug && recordId ? { workspaceSlug, recordId } : skipToken,
      { retry: false, trpc: { context: { slow: true } } },
    ),
  )
  return read.data?.channels ?? NO_CHANNELS
}

/** The talk with the sales agent about all audiences. */
export function useSalesChat() {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().getSalesChat.queryOptions(workspaceSlug ? { workspaceSlug } : skipToken, { retry: false }),
  )
  return { data: read.data, ...loadState(read) }
}

type Sent<Procedure extends keyof ApiInputs> = Omit<ApiInputs[Procedure], 'workspaceSlug'>

/** Nobody knows what became of a message: the draft itself says so, until the founder does. */
const isAsked = (error: unknown) => placeToSettle(error) !== null

export function useSalesActions() {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const readAgain = (recordId: string) =>
    refresh(
      trpc.listSalesRecords.queryFilter({ workspaceSlug }),
      trpc.getSalesRecord.queryFilter({ workspaceSlug, recordId }),
      trpc.getLeadChannels.queryFilter({ workspaceSlug, recordId }),
    )
  const save = useMutation(trpc.saveSalesRecord.mutationOptions({ onSuccess: ({ id }) => readAgain(id) }))
  const move = useMutation(trpc.moveSalesLead.mutationOptions({ onSuccess: ({ id }) => readAgain(id) }))
  const sendDraft = useMutation(
    // Also when it failed: the server has marked what may have gone out.
    trpc.sendSalesDraftEmail.mutationOptions({ onSettled: (_, __, { recordId }) => readAgain(recordId) }),
  )
  const sendOnce = useRequest(sendDraft.mutateAsync)
  const sendDirectly = useMutation(
    trpc.sendSalesDraftMessage.mutationOptions({
      onSettled: (_, __, { input }) => readAgain(input.recordId),
    }),
  )
  const sendDirectlyOnce = useRequest(sendDirectly.mutateAsync)
  const sync = useMutation(
    trpc.syncSalesReplies.mutationOptions({
      onSuccess: (_, { recordId }) =>
        refresh(
          trpc.listSalesRecords.queryFilter({ workspaceSlug }),
          ...(recordId ? [trpc.getSalesRecord.queryFilter({ workspaceSlug, recordId })] : []),
        ),
    }),
  )
  const failed = save.error ?? move.error ?? (isAsked(sendDraft.error) ? null : sendDraft.error)
  return {
    save: (input: Sent<'saveSalesRecord'>) => save.mutateAsync({ ...input, workspaceSlug }),
    move: (input: Sent<'moveSalesLead'>) => move.mutateAsync({ ...input, workspaceSlug }),
    sendDraftEmail: (input: Sent<'sendSalesDraftEmail'>) => sendOnce({ ...input, workspaceSlug }),
    sendingEmail: sendDraft.isPending,
    sendDraftMessage: (input: ApiInputs['sendSalesDraftMessage']['input']) =>
      sendDirectlyOnce({ workspaceSlug, input }),
    sendingMessage: sendDirectly.isPending,
    messageError:
      sendDirectly.error && !isAsked(sendDirectly.error) ? apiErrorMessage(sendDirectly.error) : null,
    syncReplies: (recordId?: string) => sync.mutateAsync({ workspaceSlug, ...(recordId && { recordId }) }),
    syncing: sync.isPending,
    syncError: sync.error && {
      message: apiErrorMessage(sync.error),
      /** Only connecting the mailbox again helps. */
      disconnected: isPrecondition(sync.error),
    },
    saving: save.isPending,
    moving: move.isPending,
    /** Stays until the operation is tried again. */
    error: failed ? apiErrorMessage(failed) : null,
  }
}

/** Speaks with the sales agent about one record, or about all audiences. */
export function useSalesAgent() {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const readAgain = (_answer: unknown, _cause: unknown, { recordId }: { recordId: string }) =>
    refresh(
      trpc.getSalesRecord.queryFilter({ workspaceSlug, recordId }),
      trpc.getSalesChat.queryFilter({ workspaceSlug }),
    )
  const send = useMutation(trpc.sendSalesMessage.mutationOptions({ onSettled: readAgain }))
  const sendOnce = useRequest(send.mutateAsync)
  const stop = useMutation(trpc.stopSalesRun.mutationOptions({ onSettled: readAgain }))
  return {
    send: (input: Sent<'sendSalesMessage'>) => sendOnce({ ...input, workspaceSlug }),
    stop: (recordId: string, runId: string) => stop.mutateAsync({ workspaceSlug, recordId, runId }),
    sending: send.isPending,
    stopping: stop.isPending,
  }
}
