import { useSyncExternalStore } from 'react'

// In memory alone: a restart always shows the rail.
let zen = false
const listeners = new Set<() => void>()

export function setZen(next: boolean) {
  if (next === zen) return
  zen = next
  for (const listener of listeners) listener()
}

function subscribe(listener: () => void) {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Whether the rail is hidden to leave a canvas the whole width. */
export const useZen = () => useSyncExternalStore(subscribe, () => zen)
