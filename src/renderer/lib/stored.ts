// Web storage may be switched off, full or unreadable; a preference then simply has no stored value.
import { desktopBridge } from './desktop.ts'

/**
 * What belongs to one window is kept by "window": each of a browser's has its own, and loses it when it closes. The
 * desktop application has a single one, which a restart or an update brings back with what stood in it.
 */
export type Area = 'local' | 'session' | 'window'
const area = (name: Area) =>
  name === 'session' || (name === 'window' && !desktopBridge()) ? window.sessionStorage : window.localStorage

export const readStored = (key: string, from: Area = 'local'): string | null => tryStored(key, from) ?? null

/** Undefined when storage can't be read. */
export function tryStored(key: string, from: Area): string | null | undefined {
  try {
    return area(from).getItem(key)
  } catch {
    return undefined
  }
}

export function storedKeys(from: Area): string[] {
  try {
    return Object.keys(area(from))
  } catch {
    return []
  }
}

/** Null removes the value. False when it could not be done. */
export function writeStored(key: string, value: string | null, to: Area = 'local'): boolean {
  try {
    if (value === null) area(to).removeItem(key)
    else area(to).setItem(key, value)
    return true
  } catch {
    return false
  }
}
