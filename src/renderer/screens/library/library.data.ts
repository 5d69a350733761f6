/*
 * Reads the company's library documents and saves them, always for the workspace currently
 * selected. The hooks wait without a request while no workspace is known. A save writes its answer
 * into the cache of the single document and then has both the list and the documents read again.
 */
import type { LibraryDocument } from '@quorvane/api-server'
import { skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { loadState } from '../../data/load-state.ts'
import { type ApiInputs, useTRPC } from '../../lib/api.ts'
import { useWorkspace } from '../../lib/workspace.tsx'

/**
 * One shared array, so that the list keeps its identity between renders while there is no data.
 */
const NONE: LibraryDocument[] = []

export function useCompanyLibrary() {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const library = useQuery(
    useTRPC().listCompanyLibrary.queryOptions(workspaceSlug ? { workspaceSlug } : skipToken),
  )
  return { documents: library.data ?? NONE, ...loadState(library) }
}

/**
 * A null id asks for nothing; useLibraryEditor passes it for a document that was never saved.
 */
export function useCompanyLibraryDocument(id: string | null) {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().getCompanyLibraryDocument.queryOptions(workspaceSlug && id ? { workspaceSlug, id } : skipToken),
  )
  // A skipped query stays pending, so a new document would seem to load forever without the check
  // on id. This field must come after the spread to replace the one from loadState.
  return { document: read.data ?? null, ...loadState(read), loading: Boolean(id) && read.isPending }
}

export type LibrarySave = Omit<ApiInputs['saveCompanyLibraryDocument'], 'workspaceSlug'>

/** Saves one document, or the draft of a new one. */
export function useSaveCompanyLibraryDocument() {
  const trpc = useTRPC()
  const queryClient = useQueryClient()
  const workspaceSlug = useWorkspace()?.workspaceSlug
  // onSettled returns its promise, so mutateAsync resolves only after the rereads have finished.
  // The cache key uses the workspace sent with the request, which still fits if another was
  // selected meanwhile.
  const saving = useMutation(
    trpc.saveCompanyLibraryDocument.mutationOptions({
      // What was saved stands there even when the reads after it fail.
      onSuccess: (saved, { workspaceSlug }) =>
        queryClient.setQueryData(
          trpc.getCompanyLibraryDocument.queryKey({ workspaceSlug, id: saved.id }),
          saved,
        ),
      // Whoever selects the saved document then finds it in the list.
      onSettled: () =>
        Promise.all([
          queryClient.invalidateQueries(trpc.listCompanyLibrary.pathFilter()),
          queryClient.invalidateQueries(trpc.getCompanyLibraryDocument.pathFilter()),
        ]),
    }),
  )
  return {
    async save(input: LibrarySave) {
      // As the method is async, callers get this as a rejected promise.
      if (!workspaceSlug) throw new Error('Select a workspace before saving.')
      return saving.mutateAsync({ ...input, workspaceSlug })
    },
  }
}
