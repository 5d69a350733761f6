import { chmodSync, readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { codeOf, entryAt } from './durable.ts'

const OWNER_WRITE = 0o200

/** Lets the owner change a file or the entries of a folder. */
export function makeWritable(path: string): void {
  const permissions = (entryAt(path)?.mode ?? OWNER_WRITE) & 0o777
  if (!(permissions & OWNER_WRITE)) chmodSync(path, permissions | OWNER_WRITE)
}

/** Nothing happens to a missing one. Tools leave read-only folders behind, whose entries can't be removed. */
export function removeTree(path: string): void {
  const remove = () => rmSync(path, { recursive: true, force: true })
  try {
    remove()
  } catch (error) {
    if (codeOf(error) !== 'EACCES' && codeOf(error) !== 'EPERM') throw error
    makeFoldersWritable(path)
    remove()
  }
}

function makeFoldersWritable(folder: string): void {
  if (!entryAt(folder)?.isDirectory()) return
  makeWritable(folder)
  for (const entry of readdirSync(folder, { withFileTypes: true }))
    if (entry.isDirectory()) makeFoldersWritable(join(folder, entry.name))
}
