// Whatever the author tool's own sandbox allows, the context that the host placed in the tree is read-only on disk
// while an author runs.
import { chmodSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import { entryAt, quietly } from '../files/durable.ts'
import { makeWritable } from '../files/remove-tree.ts'

const WRITE_BITS = 0o222

/** Visits the context paths, each folder before its entries; the folder `.quorvane` itself comes first, alone. */
function visitContext(
  root: string,
  change: (path: string, permissions: number, isAlone: boolean) => void,
): void {
  const visit = (path: string, isAlone: boolean) => {
    const entry = entryAt(path)
    if (!entry || entry.isSymbolicLink()) return
    change(path, entry.mode & 0o777, isAlone)
    if (!isAlone && entry.isDirectory()) for (const name of readdirSync(path)) visit(join(path, name), false)
  }
  // Its other folders, such as the canvas registries, stay writable.
  visit(join(root, '.quorvane'), true)
  visit(join(root, '.quorvane', 'context'), false)
  visit(join(root, 'references'), false)
}

/** Makes the context read-only; the answer gives every path its former permissions back, once. */
export function lockWorkspaceContext(root: string): () => void {
  const former: [path: string, permissions: number][] = []
  visitContext(root, (path, permissions) => {
    former.push([path, permissions])
    chmodSync(path, permissions & ~WRITE_BITS)
  })
  return () => {
    for (const [path, permissions] of former.splice(0)) quietly(() => chmodSync(path, permissions))
  }
}

/** Gives the owner's write permission back after a run that never reached its undo. */
export function restoreContextWritable(root: string): void {
  visitContext(root, (path, _permissions, isAlone) => {
    if (isAlone) quietly(() => makeWritable(path))
    else makeWritable(path)
  })
}
