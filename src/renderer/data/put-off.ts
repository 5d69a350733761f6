// Decisions that the founder put off until this window closes.
import { readStored, writeStored } from '../lib/stored.ts'

const KEY = 'decisions-later'

export function readPutOff(): string[] {
  try {
    const ids: unknown = JSON.parse(readStored(KEY, 'session') ?? '[]')
    return Array.isArray(ids) ? ids.filter(id => typeof id === 'string') : []
  } catch {
    return []
  }
}

export const writePutOff = (ids: string[]) => writeStored(KEY, JSON.stringify(ids), 'session')
