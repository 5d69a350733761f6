import { readStored, writeStored } from './stored.ts'

const WINDOW = 'qv-window'

/** Tells two windows apart; a reload stays the same window, and so does a restart of the application. */
export function windowId(): string {
  const id = readStored(WINDOW, 'window') ?? crypto.randomUUID()
  writeStored(WINDOW, id, 'window')
  return id
}
