// The frozen files that a project designs against. They are written by the host alone, under paths that it built.
import { lstatSync, mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { entryAt } from '../workspace/files/durable.ts'
import { isPlainPath } from '../workspace/store/contained-path.ts'

export const isReferencePath = (path: string): boolean => isPlainPath(path) && !path.includes('\0')

export function put(root: string, path: string, bytes: Uint8Array | string): void {
  if (!isReferencePath(path)) throw new Error('Invalid design reference path')
  let place = root
  for (const segment of path.split('/')) {
    place = join(place, segment)
    if (entryAt(place) && lstatSync(place).isSymbolicLink())
      throw new Error('Design reference path contains a symlink')
  }
  mkdirSync(dirname(place), { recursive: true })
  writeFileSync(place, bytes)
}
