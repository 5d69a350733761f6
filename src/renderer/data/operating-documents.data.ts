import type { JsonObject, OperatingDocument, OperatingSlug } from '@quorvane/api-server'
import { skipToken, useIsMutating, useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { type ApiInputs, useTRPC } from '../lib/api.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { loadState } from './load-state.ts'

const NONE: OperatingDocument[] = []

/** Rules first, then skills. */
const sorted = ({ documents, ...rest }: { documents: OperatingDocument[]; posture: JsonObject | null }) => ({
  ...rest,
  documents: [...documents].sort(
    (a, b) => Number(a.kind === 'skill') - Number(b.kind === 'skill') || a.title.localeCompare(b.title),
  ),
})

export function useOperatingDocuments() {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().listOperatingDocuments.queryOptions(workspaceSlug ? { workspaceSlug } : skipToken, {
      select: sorted,
    }),
  )
  return { documents: read.data?.documents ?? NONE, posture: read.data?.posture ?? null, ...loadState(read) }
}

export function useOperatingDocument(slug: OperatingSlug) {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().getOperatingDocument.queryOptions(workspaceSlug ? { workspaceSlug, slug } : skipToken),
  )
  return { document: read.data ?? null, ...loadState(read) }
}

export function useSaveOperatingDocument(slug: ApiInputs['saveOperatingDocument']['slug']) {
  const trpc = useTRPC()
  const queryClient = useQueryClient()
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const subject = `operating ${workspaceSlug} ${slug}`
  const saving = useMutation(
    trpc.saveOperatingDocument.mutationOptions({
      meta: { subject },
      // One after the other: the last choice must arrive last.
      scope: { id: 'operating-documents' },
      // What was saved stands there even when the reads after it fail.
      onSuccess(saved, { workspaceSlug }) {
        if (saved)
          queryClient.setQueryData(
            trpc.getOperatingDocument.queryKey({ workspaceSlug, slug: saved.slug }),
            saved,
          )
      },
      onSettled: () =>
        Promise.all([
          queryClient.invalidateQueries(trpc.listOperatingDocuments.pathFilter()),
          queryClient.invalidateQueries(trpc.getOperatingDocument.pathFilter()),
        ]),
    }),
  )
  return {
    async save(input: Omit<ApiInputs['saveOperatingDocument'], 'workspaceSlug' | 'slug'>) {
      if (!workspaceSlug) throw new Error('Select a workspace before saving.')
      return saving.mutateAsync({ ...input, workspaceSlug, slug })
    },
    /** Also for whoever left meanwhile and came back: nobody types into a text that the answer takes away. */
    pending: useIsMutating({ predicate: ({ meta }) => meta?.subject === subject }) > 0,
  }
}
