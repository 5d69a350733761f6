import { realpathSync, unlinkSync } from 'node:fs'
import { join } from 'node:path'
import { pathBelowTree } from '../../author/paths.ts'
import { entryAt } from '../../workspace/files/durable.ts'
import { PROTECTED_ROOTS } from '../../workspace/tree/snapshot.ts'

function normalizeRelativePath(rawPath: string): string {
  const path = pathBelowTree(rawPath)
  if (!path) throw new Error('Tool paths must be workspace-relative')
  return path
}

/** Deletes one design file; never a folder, nothing behind a link, and nothing that the host laid down. */
export function deleteWorkspaceFile(workspaceRoot: string, rawPath: string): { path: string } {
  const path = normalizeRelativePath(rawPath)
  const segments = path.split('/')
  if (PROTECTED_ROOTS.includes(segments[0]!)) throw new Error('Studio context and references are read-only')
  if (path === '.') throw new Error('Cannot delete the workspace root')
  let file = realpathSync(workspaceRoot)
  let isFile = false
  for (const segment of segments) {
    file = join(file, segment)
    const entry = entryAt(file)
    if (entry?.isSymbolicLink()) throw new Error(`Workspace path contains a symlink: ${path}`)
    isFile = entry?.isFile() ?? false
  }
  if (!isFile) throw new Error(`Cannot delete a missing or non-file workspace path: ${path}`)
  unlinkSync(file)
  return { path }
}
