// Decisions that the founder put off until this window closes.
import { useSyncExternalStore } from 'react'
import { readStored, writeStored } from '../lib/stored.ts'

const KEY = 'decisions-later'
const listeners = new Set<() => void>()

const kept = () => readStored(KEY, 'session')

const subscribe = (listener: () => void) => {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

function idsOf(text: string | null): string[] {
  try {
    const ids: unknown = JSON.parse(text ?? '[]')
    return Array.isArray(ids) ? ids.filter(id => typeof id === 'string') : []
  } catch {
    return []
  }
}

export const readPutOff = () => idsOf(kept())

/** Follows what any queue of this window puts off. */
export const usePutOff = () => idsOf(useSyncExternalStore(subscribe, kept))

export function writePutOff(ids: string[]) {
  writeStored(KEY, JSON.stringify(ids), 'session')
  for (const listener of listeners) listener()
}
