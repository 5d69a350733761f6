import { useMutation } from '@tanstack/react-query'
import { useCasesReadAgain } from '../../data/cases.data.ts'
import { useTRPC } from '../../lib/api.ts'
import { apiErrorMessage } from '../../lib/errors.ts'
import { useWorkspace } from '../../lib/workspace.tsx'

/** The founder looked into the support source and says whether an action took effect. */
export function useSettleCaseAction(executionId: string) {
  const workspaceId = useWorkspace()?.workspaceId ?? ''
  const readAgain = useCasesReadAgain()
  const { mutate, isPending, error } = useMutation(
    useTRPC().resolveWorkspaceOperation.mutationOptions({ onSettled: () => readAgain() }),
  )
  return {
    settling: isPending,
    error: error ? apiErrorMessage(error) : null,
    settle: (applied: boolean) => mutate({ workspaceId, executionId, applied }),
  }
}
