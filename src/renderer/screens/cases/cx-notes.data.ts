import type { CxNotesDocument } from '@quorvane/api-server'
import { skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { loadState } from '../../data/load-state.ts'
import { useTRPC } from '../../lib/api.ts'
import { useWorkspace } from '../../lib/workspace.tsx'

export function useCxNotes() {
  const trpc = useTRPC()
  const queryClient = useQueryClient()
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(trpc.getCxNotes.queryOptions(workspaceSlug ? { workspaceSlug } : skipToken))
  const saving = useMutation(
    trpc.saveCxNotes.mutationOptions({
      onSuccess: (saved, input) =>
        queryClient.setQueryData(trpc.getCxNotes.queryKey({ workspaceSlug: input.workspaceSlug }), saved),
      // What it was refused for is a newer text: the founder compares the two.
      onError: (_, { workspaceSlug }) =>
        queryClient.invalidateQueries(trpc.getCxNotes.queryFilter({ workspaceSlug })),
    }),
  )
  return {
    notes: read.data ?? null,
    ...loadState(read),
    async save(text: Pick<CxNotesDocument, 'content'> & { expectedRevision: string }) {
      if (!workspaceSlug) throw new Error('Select a workspace before saving.')
      return saving.mutateAsync({ ...text, workspaceSlug, reason: 'Edited by the founder' })
    },
  }
}
