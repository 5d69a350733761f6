import * as fs from 'node:fs'
import { sep } from 'node:path'
import type { CheckpointFile } from '../checkpoints/blobs.ts'
import { assertRelativePath, byteLimit } from '../checkpoints/record.ts'
import { knownHash, readHashed } from '../files/hashed.ts'
import type { WorkspaceSet } from '../store/records.ts'

const EXCLUDED_DIRECTORIES = new Set(['.git', 'node_modules', 'projections'])
/** Host-written; a turn writes it again. */
const UNRECORDED_CONTEXT = new Set(['.quorvane/native-author', '.quorvane/context'])

const isTemporaryName = (name: string): boolean =>
  name.endsWith('.tmp') || name.includes('.tmp-') || name.startsWith('.quorvane-tmp-')

/** Collation order, the same from one listing to the next. */
export const byName = new Intl.Collator().compare

/**
 * The files that a checkpoint records from a working tree; fails on what a checkpoint refuses. An import brought only
 * what its pages need, whatever its folders are called.
 */
export function scanWorkspace(root: string, origin?: WorkspaceSet['origin']): CheckpointFile[] {
  const isExcluded = (name: string) => origin !== 'import' && EXCLUDED_DIRECTORIES.has(name)
  const files: CheckpointFile[] = []
  // `join` would look at each of thousands of paths anew.
  const walk = (folder: string, place: string) => {
    const entries = fs.readdirSync(place, { withFileTypes: true })
    for (const entry of entries.sort((a, b) => byName(a.name, b.name))) {
      const path = folder ? `${folder}/${entry.name}` : entry.name
      const source = place + sep + entry.name
      if (entry.isSymbolicLink()) throw new Error(`Workspace symlinks are not allowed: ${path}`)
      if (entry.name.startsWith('.') && path !== '.quorvane') continue
      if (isTemporaryName(entry.name) && (entry.isDirectory() || entry.isFile())) continue
      if (entry.isDirectory()) {
        if (!isExcluded(entry.name) && !UNRECORDED_CONTEXT.has(path)) walk(path, source)
      } else if (entry.isFile()) files.push(scannedFile(source, path))
      else throw new Error(`Workspace contains an unsupported file: ${path}`)
    }
  }
  walk('', root)
  return files
}

function scannedFile(source: string, path: string): CheckpointFile {
  assertRelativePath(path, 'checkpoint source')
  const refuseAbove = (bytes: number) => {
    if (bytes > byteLimit(path)) throw new Error(`Checkpoint source file exceeds its size limit: ${path}`)
  }
  const entry = fs.lstatSync(source)
  refuseAbove(entry.size)
  return {
    path,
    bytes: entry.size,
    sha256: knownHash(source, entry),
    read: () => {
      const contents = readHashed(source)
      refuseAbove(contents.bytes.length)
      return contents
    },
  }
}
