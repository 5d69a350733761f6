// What a founder made must survive a kill and a power cut: contents are flushed under a temporary name, and only a
// rename or link gives them their real one.
import * as fs from 'node:fs'
import { dirname } from 'node:path'

/** Metadata of the path itself, or nothing when it is missing; any other failure is raised. */
export const entryAt = (path: string): fs.Stats | undefined => fs.lstatSync(path, { throwIfNoEntry: false })

export const codeOf = (error: unknown): string | undefined => (error as NodeJS.ErrnoException | null)?.code

export const quietly = (clean: () => void): void => {
  try {
    clean()
  } catch {
    // What is left behind is found again when the project is next opened or the theme next read.
  }
}

type AddFile = (path: string, contents: Uint8Array | string, flushed?: () => void) => void

/** Flushing a group of files costs half of flushing them one by one; the open files bound its size. */
const GROUP = 200

/** Creates the files that `write` adds; `flushed` is told when a file's contents are on the disk. */
export function writeFlushed(write: (add: AddFile) => void, flag: 'w' | 'wx' = 'wx', mode = 0o666): void {
  let group: { descriptor: number; flushed: (() => void) | undefined }[] = []
  const flush = () => {
    for (const { descriptor } of group) fs.fsyncSync(descriptor)
    const done = group
    group = []
    for (const { descriptor } of done) quietly(() => fs.closeSync(descriptor))
    for (const { flushed } of done) flushed?.()
  }
  try {
    write((path, contents, flushed) => {
      const descriptor = fs.openSync(path, flag, mode)
      group.push({ descriptor, flushed })
      fs.writeFileSync(descriptor, contents)
      if (group.length === GROUP) flush()
    })
    flush()
  } finally {
    for (const { descriptor } of group) quietly(() => fs.closeSync(descriptor))
  }
}

/** Makes the names in a folder last; Windows keeps them by itself and can't open folders. */
export function flushFolder(path: string): void {
  if (process.platform === 'win32') return
  const descriptor = fs.openSync(path, 'r')
  try {
    fs.fsyncSync(descriptor)
  } finally {
    quietly(() => fs.closeSync(descriptor))
  }
}

/** Once the rename happened the change stands, whatever follows. */
export function replaceFile(path: string, contents: Uint8Array | string, mode?: number): void {
  const temporary = `${path}.tmp`
  writeFlushed(add => add(temporary, contents), 'w', mode)
  fs.renameSync(temporary, path)
  quietly(() => flushFolder(dirname(path)))
}
