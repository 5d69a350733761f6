import { lstatSync, realpathSync } from 'node:fs'
import path from 'node:path'
import { pathInside } from '../redaction/redact.ts'
import { WorkspaceBundleError } from './bundle-error.ts'

export function validateSourcePath(sourcePath: string): void {
  const plain =
    !path.isAbsolute(sourcePath) &&
    !sourcePath.includes('\\') &&
    sourcePath.split('/').every(segment => segment !== '' && segment !== '.' && segment !== '..')
  if (plain) return
  throw new WorkspaceBundleError('Invalid workspace source path', [
    { file: sourcePath, line: 0, column: 0, message: 'Invalid source path' },
  ])
}

export function workspaceRoots(workspaceRoot: string) {
  const absoluteRoot = path.resolve(workspaceRoot)
  if (!statOf(absoluteRoot)?.isDirectory())
    throw new WorkspaceBundleError('Workspace root is not a directory')
  return { absoluteRoot, workspaceRealRoot: realpathSync(absoluteRoot) }
}

/** Like the file system's own answer without following a link; none when there is nothing. */
export const statOf = (file: string) => lstatSync(file, { throwIfNoEntry: false })

export const isInside = (root: string, file: string) => pathInside(root, file) !== null

export function assertNoWorkspaceSymlinks(root: string, target: string): void {
  let current = root
  for (const segment of path.relative(root, target).split(path.sep)) {
    current = path.join(current, segment)
    if (statOf(current)?.isSymbolicLink()) throw new Error('Workspace symlinks are not allowed')
  }
}
