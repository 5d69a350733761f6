import { useCallback, useState, useSyncExternalStore } from 'react'

const failures = new Map<string, unknown>()
const readers = new Map<string, Set<() => void>>()

/** Says at a record why something failed there, also when nobody looks at it just then. */
export function setFailure(place: string, failure: unknown) {
  if (failure === null) failures.delete(place)
  else failures.set(place, failure)
  for (const read of readers.get(place) ?? []) read()
}

/**
 * What failed at a record, in place of a `useState` of its screen: it waits for whoever went on before the answer came,
 * and goes once they have seen it. The place names the record.
 */
export function useFailure<Failure = string>(place: string) {
  const subscribe = useCallback(
    (read: () => void) => {
      const all = readers.get(place) ?? new Set()
      readers.set(place, all.add(read))
      return () => {
        all.delete(read)
        if (all.size > 0) return
        readers.delete(place)
        failures.delete(place)
      }
    },
    [place],
  )
  const failure = useSyncExternalStore(subscribe, () => (failures.get(place) as Failure | undefined) ?? null)
  const set = useCallback((next: Failure | null) => setFailure(place, next), [place])
  return [failure, set] as const
}

/** What failed, for as long as its record stands as it did then: beside another state it would contradict it. */
export function useFailureAt(state: string, failure: string | null) {
  const [seen, setSeen] = useState<{ failure: string | null; state: string | null }>({ failure, state })
  if (seen.failure !== failure) setSeen({ failure, state })
  // Nor does it come back with that state.
  else if (seen.state !== null && seen.state !== state) setSeen({ failure, state: null })
  return seen.state === state ? failure : null
}
