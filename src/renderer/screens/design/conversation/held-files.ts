import { skipToken, useQuery, useQueryClient } from '@tanstack/react-query'
import { useCallback, useEffect } from 'react'
import { keepFiles, readKeptFiles } from '../../../conversation/attachments/kept-files.ts'
import { useOwnKey } from '../../../data/drafts/own-drafts.ts'
import { windowId } from '../../../lib/window-id.ts'

const NONE: never[] = []
const at = (place: string) => ['studio', 'held-files', place]

/**
 * Files that wait to be sent, as the words beside them do. What shows them goes away while it is being sent, another
 * project is open or another screen shows, perhaps over the night; what closes the window leaves them on disk.
 */
export function useHeldFiles<Held>(place: string) {
  const client = useQueryClient()
  const key = useOwnKey('qv:design-files')(place)
  const { data: files = NONE } = useQuery<Held[]>({
    queryKey: at(place),
    queryFn: skipToken,
    structuralSharing: false,
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: Number.POSITIVE_INFINITY,
  })
  const change = useCallback(
    (next: (now: Held[]) => Held[]) => {
      const held = client.setQueryData<Held[]>(at(place), (now = NONE) => next(now))
      if (key) keepFiles(`${windowId()} ${key}`, held ?? NONE)
    },
    [client, place, key],
  )
  useEffect(() => {
    if (!key || client.getQueryData(at(place))) return
    // For the first who asks.
    client.setQueryData(at(place), NONE)
    void readKeptFiles<Held>(`${windowId()} ${key}`).then(
      kept => kept.length > 0 && change(now => [...kept, ...now]),
    )
  }, [client, place, key, change])
  return [files, change] as const
}
