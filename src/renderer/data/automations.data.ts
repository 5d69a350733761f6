/*
 * Reads the workspace's automations and the conversation of a single run, and offers the changes
 * to both. Each hook keeps a query beside its mutations, and a change that succeeds refreshes that
 * query, so callers see the result through `data`. The reads are skipped until there is a
 * workspace, and for a conversation also a run id.
 */
import { skipToken, useMutation, useQuery } from '@tanstack/react-query'
import { type ApiInputs, useTRPC } from '../lib/api.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { askAgain } from './ask-again.ts'
import { loadState } from './load-state.ts'
import { useRefresh } from './refresh.ts'
import { useRequest } from './request.ts'

export function useAutomations() {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const list = useQuery(
    trpc.listAutomations.queryOptions(workspaceSlug ? { workspaceSlug } : skipToken, { retry: false }),
  )
  const onSuccess = () => refresh(trpc.listAutomations.queryFilter({ workspaceSlug }))
  const save = useMutation(trpc.saveAutomation.mutationOptions({ onSuccess }))
  // Enabling states the wanted end result, so it may be sent once more after 300 ms when its
  // answer is lost. Saving and running do not get this retry.
  const change = useMutation(trpc.setAutomationEnabled.mutationOptions({ ...askAgain, onSuccess }))
  const run = useMutation(trpc.runAutomation.mutationOptions({ onSuccess }))
  const runOnce = useRequest(run.mutateAsync)
  return {
    workspaceSlug,
    data: list.data,
    ...loadState(list),
    save: (input: Omit<ApiInputs['saveAutomation'], 'workspaceSlug'>) =>
      save.mutateAsync({ ...input, workspaceSlug }),
    setEnabled: (id: string, enabled: boolean) => change.mutateAsync({ workspaceSlug, id, enabled }),
    runNow: (id: string) => runOnce({ workspaceSlug, id }),
    saving: save.isPending,
    changing: change.isPending,
    running: run.isPending,
  }
}

/**
 * When the run id changes, the shown conversation stays as a placeholder only if it contains the
 * new run; otherwise nothing shows until the read answers.
 */
export function useAutomationConversation(runId: string | undefined) {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const record = useQuery(
    trpc.getAutomationConversation.queryOptions(
      workspaceSlug && runId ? { workspaceSlug, runId } : skipToken,
      {
        retry: false,
        // Another run of the same conversation is on the screen already.
        placeholderData: known => (known?.runs.some(run => run.id === runId) ? known : undefined),
      },
    ),
  )
  // The run this hook was opened with: replies go to it, and its cached record is the one
  // refreshed, even after another turn was cancelled.
  const own = { workspaceSlug, runId: runId ?? '' }
  const onSuccess = () => refresh(trpc.getAutomationConversation.queryFilter(own))
  const reply = useMutation(trpc.replyToAutomation.mutationOptions({ onSuccess }))
  const replyOnce = useRequest(reply.mutateAsync)
  const cancel = useMutation(trpc.cancelAutomationRun.mutationOptions({ onSuccess }))
  return {
    data: record.data,
    ...loadState(record),
    reply: (message: string) => replyOnce({ ...own, message }),
    /** Any turn of the conversation. */
    cancel: (turn: string) => cancel.mutateAsync({ workspaceSlug, runId: turn }),
    replying: reply.isPending,
    cancelling: cancel.isPending,
  }
}
