// The frozen files that a project designs against. They are written by the host alone, under paths that it built.
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { entryAt } from '../workspace/files/durable.ts'
import { removeTree } from '../workspace/files/remove-tree.ts'
import { isPlainPath } from '../workspace/store/contained-path.ts'

export const isReferencePath = (path: string): boolean => isPlainPath(path) && !path.includes('\0')

/** The product's own files lie below this, in a folder named as its working folder was. */
export const PRODUCT = 'references/repositories/'

/** Paths that are alike in this form name one file on a Mac's disk. */
export const folded = (path: string): string => path.normalize('NFC').toLowerCase()

/** A file of the product may have become a folder, or a folder a file: what stands in the way goes. */
export function put(root: string, path: string, bytes: Uint8Array | string): void {
  if (!isReferencePath(path)) throw new Error('Invalid design reference path')
  const file = join(root, path)
  let place = root
  for (const segment of path.split('/')) {
    place = join(place, segment)
    const entry = entryAt(place)
    if (entry?.isSymbolicLink()) throw new Error('Design reference path contains a symlink')
    if (entry && entry.isDirectory() === (place === file)) removeTree(place)
  }
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(file, bytes)
}
