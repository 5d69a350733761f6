// Whether a codebase and what the founder chose in it can still be read: folders move, and a link could lead
// anywhere. Everything that reads codebases asks here.
import { createHash } from 'node:crypto'
import { realpathSync } from 'node:fs'
import { join, relative, resolve, sep } from 'node:path'
import type { CodebaseReference, ThemeSource } from '@shared/codebases.ts'
import { isWithin } from '../workspace/files/confinement.ts'
import { entryAt } from '../workspace/files/durable.ts'

export type RootAvailability =
  { available: true; canonicalPath: string } | { available: false; reason: 'symlink' | 'unavailable' }

const UNAVAILABLE: RootAvailability = { available: false, reason: 'unavailable' }

/**
 * The link test looks at the last part of the path alone. A link higher up is followed, and then
 * canonicalPath differs from the path that was given.
 */
export function codebaseRootAvailability(path: string): RootAvailability {
  try {
    const root = resolve(path)
    const entry = entryAt(root)
    if (entry?.isSymbolicLink()) return { available: false, reason: 'symlink' }
    return entry?.isDirectory() ? { available: true, canonicalPath: realpathSync(root) } : UNAVAILABLE
  } catch {
    // A folder that vanishes between the two looks at the disk ends here as unavailable, so
    // callers need no catch of their own.
    return UNAVAILABLE
  }
}

/**
 * Case does not matter, so a.TS passes. Of JSON files, brand.tokens.json passes and theme.json
 * does not.
 */
export const isThemeFile = (path: string): boolean =>
  /\.(?:css|scss|[jt]sx?)$/i.test(path) || /tokens\.json$/i.test(path)

/**
 * The kind is part of the hash, so a file and a directory of one path get different ids. Stored
 * ids are compared with this result when the registry is read, so another formula would drop the
 * sources already saved.
 */
export const themeSourceId = (kind: ThemeSource['kind'], relativePath: string): string =>
  `theme-${createHash('sha256').update(`${kind}:${relativePath}`).digest('hex').slice(0, 16)}`

/** Whether a link stands on the way from the root down to the target. */
export function hasSymlinkSegment(root: string, target: string): boolean {
  // For src/theme.css this looks at src and then at src/theme.css below the root. Entries that do
  // not exist count as no link.
  let current = resolve(root)
  for (const segment of relative(current, resolve(root, target)).split(sep)) {
    current = join(current, segment)
    if (entryAt(current)?.isSymbolicLink()) return true
  }
  return false
}

export function themeSourceAvailable(
  { path }: Pick<CodebaseReference, 'path'>,
  { kind, relativePath }: Pick<ThemeSource, 'kind' | 'relativePath'>,
): boolean {
  try {
    const root = codebaseRootAvailability(path)
    // Containment is settled before the walk for links, so the walk leads down from the root and
    // not out of it.
    if (!root.available || !isWithin(path, resolve(path, relativePath))) return false
    if (hasSymlinkSegment(path, relativePath)) return false
    const entry = entryAt(resolve(root.canonicalPath, relativePath))
    return kind === 'directory'
      ? entry?.isDirectory() === true
      : entry?.isFile() === true && isThemeFile(relativePath)
  } catch {
    return false
  }
}
