/*
 * Keeps source paths within the project folder. The relative path is validated first, then joined
 * to the absolute root, tested with isInside and walked for links. The real root is kept beside
 * the absolute one for comparing real paths.
 */
import { realpathSync } from 'node:fs'
import path from 'node:path'
import { pathInside } from '../redaction/redact.ts'
import { entryAt } from '../workspace/files/durable.ts'
import { isPlainPath } from '../workspace/store/contained-path.ts'
import { WorkspaceBundleError } from './bundle-error.ts'

export function validateSourcePath(sourcePath: string): void {
  if (isPlainPath(sourcePath)) return
  throw new WorkspaceBundleError('Invalid workspace source path', [
    { file: sourcePath, line: 0, column: 0, message: 'Invalid source path' },
  ])
}

export function workspaceRoots(workspaceRoot: string) {
  const absoluteRoot = path.resolve(workspaceRoot)
  if (!entryAt(absoluteRoot)?.isDirectory())
    throw new WorkspaceBundleError('Workspace root is not a directory')
  return { absoluteRoot, workspaceRealRoot: realpathSync(absoluteRoot) }
}

export const isInside = (root: string, file: string) => pathInside(root, file) !== null

export function assertNoWorkspaceSymlinks(root: string, target: string): void {
  let current = root
  // For the root /p and the target /p/a/b.tsx this asks about /p/a and then /p/a/b.tsx. The root
  // itself isn't asked about.
  for (const segment of path.relative(root, target).split(path.sep)) {
    current = path.join(current, segment)
    if (entryAt(current)?.isSymbolicLink()) throw new Error('Workspace symlinks are not allowed')
  }
}
