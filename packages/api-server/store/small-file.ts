import { randomUUID } from 'node:crypto'
import { closeSync, fsyncSync, openSync, renameSync, rmSync, writeFileSync } from 'node:fs'

/** Writes a small private file whole: a crash or a full disk leaves the old one or none, never a half. */
export function replaceFile(file: string, content: string) {
  const temporary = `${file}.${randomUUID()}.tmp`
  try {
    const handle = openSync(temporary, 'wx', 0o600)
    try {
      writeFileSync(handle, content)
      fsyncSync(handle)
    } finally {
      closeSync(handle)
    }
    renameSync(temporary, file)
  } finally {
    rmSync(temporary, { force: true })
  }
}

/** Keeps a damaged file under another name, and says so once; without one there is nothing to do. */
export function setAside(file: string, what: string) {
  const aside = `${file}.damaged-${Date.now()}`
  try {
    renameSync(file, aside)
  } catch (cause) {
    if ((cause as NodeJS.ErrnoException).code === 'ENOENT') return
    throw cause
  }
  console.warn(`${what} was damaged. It is kept as ${aside}, and a new one was made.`)
}
