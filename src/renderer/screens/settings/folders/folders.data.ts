import type { CodebaseListing } from '@shared/codebases.ts'
import { useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useWorkspaceSettings } from '../../../data/workspace-settings.data.ts'
import { useTRPC } from '../../../lib/api.ts'
import { companyBridge } from '../../../lib/desktop.ts'
import { apiErrorMessage, ipcErrorMessage } from '../../../lib/errors.ts'
import { useWorkspace } from '../../../lib/workspace.tsx'

/** The folders that the workspace's agents work in; the first is the default. */
export function useWorkingFolders() {
  const trpc = useTRPC()
  const queryClient = useQueryClient()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const { data, ...state } = useWorkspaceSettings()
  const { mutateAsync, isPending, error, reset } = useMutation(
    trpc.changeWorkingDirectories.mutationOptions({
      // Awaited, so that the button is at work until the list shows the change.
      onSuccess: () => queryClient.invalidateQueries(trpc.getWorkspace.pathFilter()),
    }),
  )
  return {
    folders: data?.workingDirectories ?? [],
    ...state,
    changing: isPending,
    refusal: error && apiErrorMessage(error),
    clearRefusal: reset,
    /** Says whether it was done. */
    change: (change: 'add' | 'remove' | 'prefer', folder: string) =>
      mutateAsync({ workspaceSlug, change, folder }).then(
        () => true,
        () => false,
      ),
  }
}

type Company = NonNullable<ReturnType<typeof companyBridge>>

/** The repositories on this device that the studio reads; null where there is no desktop application. */
export function useCodebases() {
  const company = companyBridge()
  const queryClient = useQueryClient()
  const workspaceSlug = useWorkspace()?.workspaceSlug ?? ''
  const queryKey = ['codebases', workspaceSlug]
  const list = useQuery({
    queryKey,
    queryFn: (): Promise<CodebaseListing[]> => company?.codebases(workspaceSlug) ?? Promise.resolve([]),
    // Folders come and go outside Quorvane.
    staleTime: 0,
  })
  const { mutate, isPending, error } = useMutation({
    mutationFn: (change: (company: Company, slug: string) => Promise<unknown>) =>
      company ? change(company, workspaceSlug) : Promise.resolve(),
    onSettled: () => queryClient.invalidateQueries({ queryKey }),
  })
  return {
    onDevice: Boolean(company),
    codebases: list.data ?? [],
    loading: list.isPending,
    error: list.error && ipcErrorMessage(list.error, 'The codebases could not be read.'),
    retry: () => list.refetch(),
    changing: isPending,
    refusal: error && ipcErrorMessage(error, 'The codebases could not be changed.'),
    change: mutate,
  }
}
