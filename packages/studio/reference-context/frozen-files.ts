// Keeps the frozen files of a working tree and their hashes in step. No version is saved with a frozen file that an
// author changed, so whatever the head holds is the application's own, and a restore may bring it back.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { keepsSignIn, mayHoldSecrets } from '@quorvane/operating-contracts'
import { headCheckpointOf } from '../workspace/checkpoints/reads.ts'
import { entryAt } from '../workspace/files/durable.ts'
import { knownHash, readHashed } from '../workspace/files/hashed.ts'
import type { WorkspaceStore } from '../workspace/store/workspace-store.ts'
import { snapshotWorkspace } from '../workspace/tree/snapshot.ts'
import type { FrozenFile } from './initiative-packet.ts'
import { folded, PRODUCT } from './reference-files.ts'

/** By the path in the working tree. */
export type Hashes = Record<string, string>

export function unlessDamaged<T>(read: () => T): T | undefined {
  try {
    return read()
  } catch {
    return undefined
  }
}

export const readableHead = (store: WorkspaceStore, projectId: string) =>
  unlessDamaged(() => headCheckpointOf(store, store.requireSet(projectId)))

/** The path as the product knows it, whatever its folder was called; nothing for other references. */
const inProduct = (path: string) =>
  path.startsWith(PRODUCT) ? path.slice(path.indexOf('/', PRODUCT.length) + 1) : undefined

/** Whether a frozen file's path says that it should not have been given. */
function isClosed(path: string, ignoredPaths: readonly string[] = []): boolean {
  const own = inProduct(path)
  if (!own) return false
  return (
    mayHoldSecrets(own) || ignoredPaths.some(one => (one.endsWith('/') ? own.startsWith(one) : own === one))
  )
}

/** Secrets were once frozen with the product's source, and old versions and hand-offs bring them back. */
export function frozenSecrets(root: string, ignoredPaths?: readonly string[]): string[] {
  return [...snapshotWorkspace(root, 'protected')]
    .flatMap(([path, signature]) => (inProduct(path) && signature !== 'symlink' ? [path] : []))
    .filter(
      path => isClosed(path, ignoredPaths) || keepsSignIn(path, () => readFileSync(join(root, path), 'utf8')),
    )
}

/** Nothing where there is no file. */
function hashAt(store: WorkspaceStore, projectId: string, path: string): string | undefined {
  return unlessDamaged(() => {
    const file = store.linkSafePath(projectId, 'workspace', ...path.split('/'))
    const entry = entryAt(file)
    return entry?.isFile() ? (knownHash(file, entry) ?? readHashed(file).sha256) : undefined
  })
}

/**
 * The hashes of the frozen files as they lie in the tree. Each must be one that the application wrote under that
 * name, in whatever case; one may be missing only if the head lacks it too, and one that `coming` replaces doesn't
 * matter.
 */
export function hashesInStep(
  store: WorkspaceStore,
  projectId: string,
  recorded: Hashes = {},
  coming: readonly FrozenFile[] = [],
): Hashes {
  const head = readableHead(store, projectId)
  const saved = Object.entries(head?.files ?? {})
    .filter(([path]) => path.startsWith('references/'))
    .map(([path, { sha256 }]) => [path, sha256] as const)
  const version = (path: string, hash: string) => `${hash} ${folded(path)}`
  const own = new Set([...Object.entries(recorded), ...saved].map(([path, hash]) => version(path, hash)))
  const replaced = new Set(coming.filter(({ path, hash }) => recorded[path] !== hash).map(({ path }) => path))

  const hashes: Hashes = {}
  for (const path of Object.keys(recorded)) {
    const found = hashAt(store, projectId, path)
    if (found && own.has(version(path, found))) hashes[path] = found
    else if (!replaced.has(path) && (found || !head || Object.hasOwn(head.files, path)))
      throw new Error(`Frozen design reference changed: ${path}`)
  }
  const names = new Set(Object.keys(hashes).map(folded))
  for (const [path, hash] of saved)
    if (!names.has(folded(path)) && hashAt(store, projectId, path) === hash) hashes[path] = hash
  return hashes
}
