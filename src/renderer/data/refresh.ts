import { type Query, type QueryClient, type QueryFilters, useQueryClient } from '@tanstack/react-query'
import { useCallback } from 'react'
import type { useTRPC } from '../lib/api.ts'
import type { Read } from './stale-reads.ts'

interface Answers {
  pathFilter(): QueryFilters
  queryFilter(input: unknown): QueryFilters
}

export function answersTo(trpc: ReturnType<typeof useTRPC>, { procedure, input }: Read): QueryFilters {
  const answers: Answers = trpc[procedure]
  return input ? answers.queryFilter(input) : answers.pathFilter()
}

const readAgain = new WeakSet<Query>()

/**
 * Marks cached answers stale; those on the screen are read again. One that is being read right now may be
 * answering from before the change: it is read once more afterwards, however many changes came meanwhile.
 */
export function refresh(queryClient: QueryClient, filters: QueryFilters): void {
  for (const query of queryClient.getQueryCache().findAll(filters)) {
    const reading = query.state.fetchStatus === 'idle' ? undefined : query.promise
    if (!reading) {
      void queryClient.invalidateQueries({ queryKey: query.queryKey, exact: true })
      continue
    }
    if (readAgain.has(query)) continue
    readAgain.add(query)
    const afterwards = () => {
      readAgain.delete(query)
      refresh(queryClient, { queryKey: query.queryKey, exact: true })
    }
    reading.then(afterwards, afterwards)
  }
}

export function useRefresh() {
  const queryClient = useQueryClient()
  return useCallback(
    (...reads: QueryFilters[]) => {
      for (const filters of reads) refresh(queryClient, filters)
    },
    [queryClient],
  )
}
