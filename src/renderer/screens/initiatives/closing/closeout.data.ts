/*
 * Two mutations that follow the end of an initiative: marking it released and turning on an
 * automation. Both refresh the mission query once they settle, which brings the new state to the
 * screen.
 */
import { useMutation } from '@tanstack/react-query'
import { askAgain } from '../../../data/ask-again.ts'
import { useRefresh } from '../../../data/refresh.ts'
import { useTRPC } from '../../../lib/api.ts'
import { apiErrorMessage } from '../../../lib/errors.ts'
import { useWorkspace } from '../../../lib/workspace.tsx'

/** Puts what an initiative made in people's hands. */
export function useInitiativeCloseout() {
  const trpc = useTRPC()
  const refresh = useRefresh()
  // Runs after a failure too, so a refused release also brings the mission up to date.
  const onSettled = () => refresh(trpc.getMission.pathFilter())
  const release = useMutation(trpc.markInitiativeReleased.mutationOptions({ onSettled }))
  return {
    async release(missionId: string) {
      // Rejects when the release fails, so the caller has to catch it; `error` holds the message
      // to show.
      await release.mutateAsync({ missionId })
    },
    busy: release.isPending,
    error: release.error && apiErrorMessage(release.error),
  }
}

/** Lets an automation run that an initiative prepared. */
export function useTurnOn(id: string) {
  const trpc = useTRPC()
  const refresh = useRefresh()
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const onSettled = () => refresh(trpc.getMission.pathFilter())
  const { mutate, isPending, error } = useMutation(
    trpc.setAutomationEnabled.mutationOptions({ ...askAgain, onSettled }),
  )
  return {
    // Without a workspace nothing is sent. `mutate` doesn't throw, so a failure shows through
    // `error` alone.
    turnOn: () => workspaceSlug && mutate({ workspaceSlug, id, enabled: true }),
    busy: isPending,
    error: error && apiErrorMessage(error),
  }
}
