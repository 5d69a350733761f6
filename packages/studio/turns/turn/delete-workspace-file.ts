import { realpathSync, unlinkSync } from 'node:fs'
import { join } from 'node:path'
import { entryAt } from '../../workspace/files/durable.ts'

/** Deletes one design file, given by its plain path in the tree; never a folder, and nothing behind a link. */
export function deleteWorkspaceFile(workspaceRoot: string, path: string): { path: string } {
  let file = realpathSync(workspaceRoot)
  let isFile = false
  for (const segment of path.split('/')) {
    file = join(file, segment)
    const entry = entryAt(file)
    if (entry?.isSymbolicLink()) throw new Error(`Workspace path contains a symlink: ${path}`)
    isFile = entry?.isFile() ?? false
  }
  if (!isFile) throw new Error(`Cannot delete a missing or non-file workspace path: ${path}`)
  unlinkSync(file)
  return { path }
}
