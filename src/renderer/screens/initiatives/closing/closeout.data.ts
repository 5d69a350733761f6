import { useMutation } from '@tanstack/react-query'
import { useRefresh } from '../../../data/refresh.ts'
import { useTRPC } from '../../../lib/api.ts'
import { apiErrorMessage } from '../../../lib/errors.ts'
import { useWorkspace } from '../../../lib/workspace.tsx'

/** What the closing review asks of the founder: put it in people's hands, and let what it set up run. */
export function useInitiativeCloseout() {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const onSettled = () => refresh(trpc.getMission.pathFilter())
  const release = useMutation(trpc.markInitiativeReleased.mutationOptions({ onSettled }))
  const turnOn = useMutation(trpc.setAutomationEnabled.mutationOptions({ onSettled }))
  const failure = turnOn.error ?? release.error
  return {
    async turnOn(id: string) {
      if (workspaceSlug) await turnOn.mutateAsync({ workspaceSlug, id, enabled: true })
    },
    async release(missionId: string) {
      await release.mutateAsync({ missionId })
    },
    busy: turnOn.isPending || release.isPending,
    error: failure ? apiErrorMessage(failure) : null,
  }
}
