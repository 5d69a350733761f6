// Choices of this device, kept as text in web storage and announced by a window event, so that every view that
// shows one follows a change made in another.
import { useSyncExternalStore } from 'react'
import { readStored, writeStored } from './stored.ts'

// What storage refused to keep still counts until the window closes.
const unsaved = new Map<string, string>()

export const readPreference = (key: string) => unsaved.get(key) ?? readStored(key)

export function writePreference(key: string, value: string, event: string) {
  writeStored(key, value)
  if (readStored(key) === value) unsaved.delete(key)
  else unsaved.set(key, value)
  window.dispatchEvent(new Event(event))
}

/** The stored text of a preference; null while none was made. */
export function usePreference(key: string | null, event: string): string | null {
  return useSyncExternalStore(
    listener => {
      window.addEventListener(event, listener)
      return () => window.removeEventListener(event, listener)
    },
    () => (key === null ? null : readPreference(key)),
  )
}
