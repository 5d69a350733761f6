import { skipToken, useInfiniteQuery, useMutation, useQuery, useQueryClient } from '@tanstack/react-query'
import { useMemo } from 'react'
import { type ApiInputs, useTRPC } from '../lib/api.ts'
import { apiErrorMessage } from '../lib/errors.ts'
import { useWorkspace } from '../lib/workspace.tsx'
import { type CxInboxItem, cxCase, cxInboxItem } from './cases.model.ts'
import { loadState } from './load-state.ts'
import { useRequest } from './request.ts'

export function useCxScope() {
  const workspace = useWorkspace()
  return { workspaceSlug: workspace?.workspaceSlug ?? '', enabled: workspace !== null }
}

/** Reads the cases again, and answers once they are there; a read that fails shows itself. */
export function useCasesReadAgain() {
  const trpc = useTRPC()
  const queryClient = useQueryClient()
  return (...others: { queryKey: readonly unknown[] }[]) =>
    Promise.all(
      [trpc.getCase.pathFilter(), trpc.listCases.pathFilter(), ...others].map(filter =>
        queryClient.invalidateQueries(filter),
      ),
    )
}

type Asked = Pick<ApiInputs['listCases'], 'filter' | 'limit' | 'topic' | 'search' | 'order'>

export function useCxInbox({ filter, limit = 50, topic, search, order }: Asked) {
  const trpc = useTRPC()
  const { workspaceSlug, enabled } = useCxScope()
  const list = useInfiniteQuery(
    trpc.listCases.infiniteQueryOptions(
      enabled
        ? {
            workspaceSlug,
            filter,
            limit,
            ...(topic && { topic }),
            ...(search && { search }),
            ...(order && { order }),
          }
        : skipToken,
      { getNextPageParam: page => page.nextCursor },
    ),
  )
  const connection = useQuery(trpc.getCxConnection.queryOptions(enabled ? { workspaceSlug } : skipToken))
  const items = useMemo(() => {
    // Pages may overlap where something new came in meanwhile.
    const byId = new Map<string, CxInboxItem>()
    for (const page of list.data?.pages ?? [])
      for (const item of page.items) byId.set(item.id, cxInboxItem(item))
    return [...byId.values()]
  }, [list.data])
  const first = list.data?.pages[0]
  return {
    items,
    total: first?.total ?? 0,
    topics: first?.topics ?? [],
    loading: list.isPending,
    error: list.error ? apiErrorMessage(list.error) : null,
    hasMore: list.hasNextPage,
    loadingMore: list.isFetchingNextPage,
    loadMore() {
      if (!list.isFetchingNextPage) void list.fetchNextPage()
    },
    connection: connection.data ?? null,
    connectionLoading: connection.isPending,
    connectionError: connection.error ? apiErrorMessage(connection.error) : null,
    retry: () => Promise.all([list.refetch(), connection.refetch()]),
  }
}

export function useCxCase(caseId: string | null) {
  const read = useQuery(useTRPC().getCase.queryOptions(caseId ? { caseId } : skipToken))
  const data = useMemo(() => (read.data ? cxCase(read.data) : null), [read.data])
  return { data, ...loadState(read) }
}

export function useResolveCase() {
  const { workspaceSlug } = useCxScope()
  const readAgain = useCasesReadAgain()
  const close = useMutation(useTRPC().resolveCase.mutationOptions({ onSuccess: () => readAgain() }))
  return {
    resolving: close.isPending,
    resolve: (caseId: string) => close.mutateAsync({ workspaceSlug, caseId }),
  }
}

export function useInvestigateCase() {
  const { workspaceSlug } = useCxScope()
  const readAgain = useCasesReadAgain()
  const start = useMutation(useTRPC().investigateCase.mutationOptions({ onSuccess: () => readAgain() }))
  const startOnce = useRequest(start.mutateAsync)
  return {
    investigating: start.isPending,
    error: start.error ? apiErrorMessage(start.error) : null,
    investigate: (caseId: string) => startOnce({ workspaceSlug, caseId }),
  }
}

/** One kind of support source, as its settings show it. */
export function useCxConnection(source: 'company-mcp' | 'gmail') {
  const { workspaceSlug, enabled } = useCxScope()
  const read = useQuery(
    useTRPC().getCxConnection.queryOptions(enabled ? { workspaceSlug, source } : skipToken),
  )
  return { data: read.data ?? null, ...loadState(read) }
}

export function useCxMutations() {
  const trpc = useTRPC()
  const { workspaceSlug } = useCxScope()
  const readAgain = useCasesReadAgain()
  const change = useMutation(
    trpc.configureCxConnection.mutationOptions({
      onSuccess: () => readAgain(trpc.getCxConnection.pathFilter(), trpc.listDecisionQueue.pathFilter()),
    }),
  )
  const page = useMutation(
    trpc.syncCxConnection.mutationOptions({
      onSettled: () => readAgain(trpc.getCxConnection.pathFilter()),
    }),
  )
  return {
    busy: change.isPending,
    configure: (configuration: ApiInputs['configureCxConnection']['configuration']) =>
      change.mutateAsync({ workspaceSlug, configuration }),
    /** The first page at once; the server goes on with the rest by itself, and keeps why it can't. */
    async bringIn(connectionId: string) {
      await page.mutateAsync({ workspaceSlug, connectionId }).catch(() => {})
    },
  }
}
