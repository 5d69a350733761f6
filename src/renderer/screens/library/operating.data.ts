/*
 * Lists operating documents, reads one by slug and saves them for the selected workspace, and
 * picks the rule changes out of the decision queue. Reads are skipped until a workspace is known.
 * A save puts nothing into the cache itself: it marks the list and the documents as stale and
 * waits for their rereads.
 */
import type { OperatingDocument, OperatingSlug } from '@quorvane/api-server'
import { skipToken, useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useDecisionQueue } from '../../data/decisions.data.ts'
import { loadState } from '../../data/load-state.ts'
import { type ApiInputs, useTRPC } from '../../lib/api.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import { pendingRuleChanges } from '../decisions/embed.ts'

const NONE: OperatingDocument[] = []

/** Rules first, then skills. */
const sorted = ({ documents }: { documents: OperatingDocument[] }) =>
  [...documents].sort(
    (a, b) => Number(a.kind === 'skill') - Number(b.kind === 'skill') || a.title.localeCompare(b.title),
  )

/**
 * The order is made in select on a copy, because sorting in place would alter the cached array. A
 * rule titled "Zeta" precedes a skill titled "Alpha", as 0 - 1 is negative; titles count only
 * within the same kind.
 */
export function useOperatingDocuments() {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().listOperatingDocuments.queryOptions(workspaceSlug ? { workspaceSlug } : skipToken, {
      select: sorted,
    }),
  )
  return { documents: read.data ?? NONE, ...loadState(read) }
}

/**
 * The document is null both while nothing has been read and when the read failed; the fields from
 * loadState tell these apart.
 */
export function useOperatingDocument(slug: OperatingSlug) {
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const read = useQuery(
    useTRPC().getOperatingDocument.queryOptions(workspaceSlug ? { workspaceSlug, slug } : skipToken),
  )
  return { document: read.data ?? null, ...loadState(read) }
}

export function useSaveOperatingDocument() {
  const trpc = useTRPC()
  const queryClient = useQueryClient()
  const workspaceSlug = useWorkspace()?.workspaceSlug
  const saving = useMutation(
    trpc.saveOperatingDocument.mutationOptions({
      // Runs after a failure as well, so a save refused because of an outdated revision also
      // brings in the current text. The returned promise keeps the mutation pending until both
      // rereads are done.
      onSettled: () =>
        Promise.all([
          queryClient.invalidateQueries(trpc.listOperatingDocuments.pathFilter()),
          queryClient.invalidateQueries(trpc.getOperatingDocument.pathFilter()),
        ]),
    }),
  )
  return {
    async save(input: Omit<ApiInputs['saveOperatingDocument'], 'workspaceSlug'>) {
      if (!workspaceSlug) throw new Error('Select a workspace before saving.')
      return saving.mutateAsync({ ...input, workspaceSlug })
    },
    pending: saving.isPending,
  }
}

/**
 * Only the items are filtered; the error and the decision functions are those of the whole queue.
 */
export function useOperatingRuleChanges() {
  const { all, decided, error, approve, reject } = useDecisionQueue()
  return { items: pendingRuleChanges(all), decided, error, approve, reject }
}
