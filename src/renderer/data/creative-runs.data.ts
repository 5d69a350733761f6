import type { CreativeRunSummary } from '@quorvane/api-server'
import type {
  CreativeAllowance,
  CreativeBrief,
  CreativeReview,
  VideoDocument,
} from '@quorvane/operating-contracts'
import { skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useTRPC, useTRPCClient } from '../lib/api.ts'
import { failureMessage } from '../lib/errors.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { loadState } from './load-state.ts'

const NONE: CreativeRunSummary[] = []

export function useCreativeRuns(enabled = true) {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().listCreativeRuns.queryOptions(workspaceSlug && enabled ? { workspaceSlug } : skipToken),
  )
  return { runs: read.data ?? NONE, ...loadState(read) }
}

export function useCreativeRun(runId: string) {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().getCreativeRun.queryOptions(workspaceSlug && runId ? { workspaceSlug, runId } : skipToken),
  )
  return { run: read.data ?? null, ...loadState(read) }
}

/** Each settles once the screens show the server's new state. A failure stands in `error` until the next change. */
export function useCreativeRunActions() {
  const trpc = useTRPC()
  const api = useTRPCClient()
  const cache = useQueryClient()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const change = useMutation({
    mutationFn: (send: () => Promise<unknown>) => send(),
    onSettled: () =>
      Promise.all(
        [trpc.getCreativeRun, trpc.listCreativeRuns, trpc.listDecisionQueue].map(read =>
          cache.invalidateQueries(read.pathFilter()),
        ),
      ),
  })
  const act = <Answer>(send: () => Promise<Answer>) => change.mutateAsync(send) as Promise<Answer>
  const ofRun = (runId: string, expectedRevision: number) => ({ workspaceSlug, runId, expectedRevision })
  return {
    busy: change.isPending,
    error: change.error && failureMessage(change.error, 'The change could not be saved.'),
    clearError: change.reset,
    create: (brief: CreativeBrief, requestKey: string, missionId?: string) =>
      act(() => api.createCreativeRun.mutate({ workspaceSlug, brief, requestKey, missionId })),
    resume: (runId: string, revision: number) =>
      act(() => api.resumeCreativeRun.mutate(ofRun(runId, revision))),
    stop: (runId: string, revision: number) => act(() => api.stopCreativeRun.mutate(ofRun(runId, revision))),
    proposeAllowance: (allowance: CreativeAllowance) =>
      act(() => api.proposeCreativeAllowance.mutate({ workspaceSlug, allowance })),
    revokeAllowance: (actionId: string) =>
      act(() => api.revokeCreativeAllowance.mutate({ workspaceSlug, actionId })),
    decide: (actionId: string, decision: 'approve' | 'reject', expectedActionHash: string) =>
      act(() => api.decideAction.mutate({ actionId, decision, expectedActionHash })),
    confirmReview: (review: CreativeReview, expectedRunRevision: number, confirmedCriterionIds: string[]) =>
      act(() =>
        api.confirmCreativeReview.mutate({
          workspaceSlug,
          review,
          expectedRunRevision,
          confirmedCriterionIds,
        }),
      ),
    saveCandidate: (projectId: string, document: VideoDocument) =>
      act(() =>
        api.saveVideoProject.mutate({
          workspaceSlug,
          projectId,
          expectedRevision: document.revision,
          document,
        }),
      ),
    renderCut: (projectId: string, expectedRevision: number, runId: string) =>
      act(() => api.renderVideoProject.mutate({ workspaceSlug, projectId, expectedRevision, runId })),
    selectCut: (runId: string, renderId: string, revision: number) =>
      act(() => api.selectCreativeRender.mutate({ ...ofRun(runId, revision), renderId })),
  }
}
export type CreativeRunActions = ReturnType<typeof useCreativeRunActions>
