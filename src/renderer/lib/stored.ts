// Web storage may be switched off, full or unreadable; a preference then simply has no stored value.
type Area = 'local' | 'session'
const area = (name: Area) => (name === 'local' ? window.localStorage : window.sessionStorage)

export function readStored(key: string, from: Area = 'local'): string | null {
  try {
    return area(from).getItem(key)
  } catch {
    return null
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
