import { useMutation, useQueryClient } from '@tanstack/react-query'
import { useTRPC } from '../lib/api.ts'
import { deviceZone } from '../lib/dates.ts'
import { useRequest } from './request.ts'
import { logoFromIcon } from './workspace-logo.ts'

export function useWorkspaceActions() {
  const trpc = useTRPC()
  const queryClient = useQueryClient()
  // Awaited, so that the workspace switch already shows the change.
  const rereadList = () => queryClient.invalidateQueries(trpc.listWorkspaces.pathFilter())
  const create = useMutation(trpc.createWorkspace.mutationOptions({ onSuccess: rereadList }))
  const createOnce = useRequest(create.mutateAsync)
  const remove = useMutation(trpc.deleteWorkspace.mutationOptions({ onSuccess: rereadList }))
  const startSetup = useMutation(
    trpc.startWorkspaceSetup.mutationOptions({
      onSuccess: () =>
        Promise.all([
          queryClient.invalidateQueries(trpc.listMissionBoard.pathFilter()),
          queryClient.invalidateQueries(trpc.getWorkspaceSetup.pathFilter()),
        ]),
    }),
  )
  const finishSetup = useMutation(
    trpc.finishWorkspaceSetup.mutationOptions({
      onSuccess: () =>
        Promise.all([rereadList(), queryClient.invalidateQueries(trpc.getWorkspaceSetup.pathFilter())]),
    }),
  )
  return {
    create: (name: string, logo?: string | null) =>
      createOnce({
        name,
        ...(logo && { logo }),
        timezone: deviceZone(),
      }),
    async remove(workspaceSlug: string) {
      await remove.mutateAsync({ workspaceSlug })
    },
    /** The new intake conversation's id. */
    startSetup: async (
      workspaceSlug: string,
      connected: { website?: string; workingDirectories?: string[] } = {},
    ) => (await startSetup.mutateAsync({ workspaceSlug, ...connected })).sessionId,
    /** Setup by hand: what every agent is told of the company; without it, what an agent wrote down stands. */
    finishSetup: (workspaceSlug: string, profile?: string, workingDirectories?: string[]) =>
      finishSetup.mutateAsync({
        workspaceSlug,
        ...(profile && { profile }),
        ...(workingDirectories && { workingDirectories }),
      }),
    finishingSetup: finishSetup.isPending,
    creating: create.isPending,
    removing: remove.isPending,
    startingSetup: startSetup.isPending,
  }
}

const SAME_WEBSITE = 5 * 60_000

/** Proposes a company's name and logo from its website. */
export function useWebsiteLookup() {
  const trpc = useTRPC()
  const queryClient = useQueryClient()
  return async (website: string) => {
    const found = await queryClient.fetchQuery(
      trpc.lookupCompanyWebsite.queryOptions({ website }, { staleTime: SAME_WEBSITE, retry: false }),
    )
    const logo = found.logo ? await logoFromIcon(found.logo).catch(() => null) : null
    return { website: found.website, name: found.name, logo }
  }
}
