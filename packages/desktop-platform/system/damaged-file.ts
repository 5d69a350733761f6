import { renameSync } from 'node:fs'

/** Keeps a file that can't be used any more under another name, so that a new one can take its place. */
export function setAside(file: string, what: string) {
  const aside = `${file}.damaged-${Date.now()}`
  renameSync(file, aside)
  console.warn(`[desktop] ${what} was damaged. It is kept as ${aside}, and a new one is made.`)
}
