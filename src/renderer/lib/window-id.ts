import { readStored, writeStored } from './stored.ts'

const WINDOW = 'qv-window'

/** Tells two windows apart; a reload stays the same window. */
export function windowId(): string {
  const id = readStored(WINDOW, 'session') ?? crypto.randomUUID()
  writeStored(WINDOW, id, 'session')
  return id
}

/** For another account: it must not find what the window kept for the one before. */
export const beginNewWindow = () => writeStored(WINDOW, null, 'session')
