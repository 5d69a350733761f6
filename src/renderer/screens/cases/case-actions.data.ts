// A reply or a change of status passes the gate in one step: saved, proposed, and approved by the hash of exactly what
// the server proposed.
import type { Dispatch } from '@quorvane/api-server'
import type { CaseCommand } from '@quorvane/operating-contracts'
import { skipToken, useMutation, useQuery } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import { useCasesReadAgain, useCxScope } from '../../data/cases.data.ts'
import { loadState } from '../../data/load-state.ts'
import { useRequest } from '../../data/request.ts'
import { useTRPC } from '../../lib/api.ts'
import { failureMessage } from '../../lib/errors.ts'

export interface CaseActionResult {
  state: 'succeeded' | 'failed' | 'pending'
  actionId: string
  draftId: string
  message: string
  /** Whether even the answer to the approval got lost. */
  error?: boolean
}

/** Hears of an action before anything can be delivered. */
type Proposed = (action: { actionId: string; draftId: string }) => void
/** Hears as which revision of the case its own saved draft has left it. */
type Saved = (revision: number) => void

const DO_NOT_REPEAT = 'Do not repeat this action while confirmation is pending.'

function resultOf(kind: CaseCommand['kind'], dispatch: Dispatch | undefined) {
  const told = dispatch?.resultSummary
  switch (dispatch?.status) {
    case 'Executed':
      return {
        state: 'succeeded' as const,
        // The server has words of its own where it came out differently.
        message: told || (kind === 'send_reply' ? 'Reply sent.' : 'Status updated in the support source.'),
      }
    case 'Failed':
      return { state: 'failed' as const, message: told || 'The source could not complete this action.' }
    default:
      return {
        state: 'pending' as const,
        message: told || `Awaiting confirmation from the support source. ${DO_NOT_REPEAT}`,
        ...(dispatch && { error: dispatch.error }),
      }
  }
}

export function useCxCaseActions(caseId: string) {
  const trpc = useTRPC()
  const { workspaceSlug, enabled } = useCxScope()
  const readCases = useCasesReadAgain()
  const readAgain = () => readCases(trpc.listDecisionQueue.pathFilter())
  const capabilities = useQuery(
    trpc.getCaseCapabilities.queryOptions(enabled ? { workspaceSlug, caseId } : skipToken, {
      staleTime: 30_000,
      retry: false,
    }),
  )
  const draft = useMutation(trpc.updateCaseDraft.mutationOptions())
  const proposal = useMutation(trpc.proposeCaseAction.mutationOptions())
  const propose = useRequest(proposal.mutateAsync)
  const approval = useMutation(trpc.decideAction.mutationOptions())
  const isLocked = useRef(false)
  const [running, setRunning] = useState(false)

  const saveDraft = (command: CaseCommand, expectedWorkflowRevision: number) =>
    draft.mutateAsync({ workspaceSlug, caseId, expectedWorkflowRevision, draft: command })

  async function carryOut(
    command: CaseCommand,
    revision: number,
    onProposed?: Proposed,
    onSaved?: Saved,
  ): Promise<CaseActionResult> {
    const { workflowRevision, draftEventId } = await saveDraft(command, revision)
    onSaved?.(workflowRevision)
    const { id: actionId, actionHash } = await propose({
      workspaceSlug,
      caseId,
      expectedWorkflowRevision: workflowRevision,
      draftEventId,
      kind: command.kind,
    })
    const named = { actionId, draftId: draftEventId }
    onProposed?.(named)
    try {
      const { dispatch } = await approval.mutateAsync({
        actionId,
        decision: 'approve',
        expectedActionHash: actionHash,
      })
      return { ...named, ...resultOf(command.kind, dispatch) }
    } catch (cause) {
      // It exists and may be on its way already; only the case itself can tell.
      const why = failureMessage(cause, 'Quorvane could not read the approval response.')
      const message = `${why} Completion is not confirmed. Refresh the case to check its result. ${DO_NOT_REPEAT}`
      return { ...named, state: 'pending', error: true, message }
    }
  }

  async function act(command: CaseCommand, revision: number, onProposed?: Proposed, onSaved?: Saved) {
    if (isLocked.current) throw new Error('A case action is already in progress.')
    isLocked.current = true
    setRunning(true)
    try {
      return await carryOut(command, revision, onProposed, onSaved)
    } finally {
      isLocked.current = false
      setRunning(false)
      await readAgain()
    }
  }

  return {
    capabilities: capabilities.data ?? null,
    ...loadState(capabilities),
    busy: running || draft.isPending || proposal.isPending || approval.isPending,
    async save(content: string, revision: number) {
      const saved = await saveDraft({ kind: 'send_reply', content }, revision)
      await readAgain()
      return saved
    },
    send: (content: string, revision: number, onProposed?: Proposed, onSaved?: Saved) =>
      act({ kind: 'send_reply', content }, revision, onProposed, onSaved),
    setStatus: (status: string, revision: number) => act({ kind: 'set_status', status }, revision),
  }
}
export type CaseActions = ReturnType<typeof useCxCaseActions>
