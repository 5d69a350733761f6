import { useCallback, useSyncExternalStore } from 'react'

const failures = new Map<string, string>()
const readers = new Map<string, Set<() => void>>()

/** Says at a record why something failed there, also when nobody looks at it just then. */
export function setFailure(key: string, failure: string | null) {
  if (failure === null) failures.delete(key)
  else failures.set(key, failure)
  for (const read of readers.get(key) ?? []) read()
}

/** What failed at a record. It waits for whoever went on before the answer came, and goes once they have seen it. */
export function useFailure(key: string) {
  const subscribe = useCallback(
    (read: () => void) => {
      const all = readers.get(key) ?? new Set()
      readers.set(key, all.add(read))
      return () => {
        all.delete(read)
        if (all.size > 0) return
        readers.delete(key)
        failures.delete(key)
      }
    },
    [key],
  )
  return useSyncExternalStore(subscribe, () => failures.get(key) ?? null)
}
