import { skipToken, useQuery, useQueryClient } from '@tanstack/react-query'
import { useCallback } from 'react'

const NONE: never[] = []

/**
 * Files that wait to be sent, as the words beside them do. They are held in memory, since what shows them goes away while
 * it is being sent, another project is open or another screen shows, perhaps over the night.
 */
export function useHeldFiles<Held>(place: string) {
  const client = useQueryClient()
  const { data: files = NONE } = useQuery<Held[]>({
    queryKey: ['studio', 'held-files', place],
    queryFn: skipToken,
    structuralSharing: false,
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: Number.POSITIVE_INFINITY,
  })
  const change = useCallback(
    (next: (now: Held[]) => Held[]) => {
      client.setQueryData<Held[]>(['studio', 'held-files', place], (now = NONE) => next(now))
    },
    [client, place],
  )
  return [files, change] as const
}
