import { existsSync, lstatSync, realpathSync } from 'node:fs'
import { isAbsolute, join, relative, resolve, sep } from 'node:path'
import { isWithin } from '../files/confinement.ts'
import { entryAt } from '../files/durable.ts'

/** No disk holds a longer one, and following its ".." takes time by the square. */
export const LONGEST_PATH = 4096

/** An empty segment, "." or ".."; a leading slash makes an empty one. */
const CLIMBING = /(?:^|\/)\.{0,2}(?:\/|$)/

/** Whether a path names one place below a folder, in the one way in which the studio writes it. */
export const isPlainPath = (path: string): boolean =>
  !CLIMBING.test(path) && !path.includes('\\') && !isAbsolute(path)

/** Only the normalised result is judged, so segments may hold separators and dots. */
export function containedPath(base: string, segments: readonly string[]): string {
  const root = resolve(base)
  const path = join(root, ...segments)
  if (!isWithin(root, path)) throw new Error('Invalid workspace path')
  return path
}

/** Also refuses a link on the way from the owned root to the target, as far as the way exists. */
export function symlinkSafeContainedPath(
  ownedRoot: string,
  base: string,
  segments: readonly string[],
): string {
  const path = containedPath(base, segments)
  const root = resolve(ownedRoot)
  if (!lstatSync(root).isDirectory()) throw new Error('Design-system root is not an owned directory')
  const canonicalRoot = realpathSync(root)
  let current = root
  for (const segment of relative(root, path).split(sep).filter(Boolean)) {
    current = join(current, segment)
    const entry = entryAt(current)
    if (!entry) break
    if (entry.isSymbolicLink()) {
      if (!existsSync(current)) break
      throw new Error('Design-system path contains a symlink')
    }
    if (!isWithin(canonicalRoot, realpathSync(current))) throw new Error('Invalid workspace path')
  }
  return path
}
