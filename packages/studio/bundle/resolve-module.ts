// Where an import of a screen may lead: into the project, or into one of the trusted packages.
import { realpathSync } from 'node:fs'
import path from 'node:path'
import { entryAt } from '../workspace/files/durable.ts'
import { byteLimit, inMiB, MODULE_EXTENSIONS } from './module-kinds.ts'
import type { ModulePolicy } from './module-policy.ts'
import { assertNoWorkspaceSymlinks, isInside } from './source-path.ts'
import { resolveFromApplication } from './trusted-packages.ts'

const OUTSIDE = 'Import is outside the Studio module policy'

export const trustedPackageOf = (policy: ModulePolicy, file: string) =>
  [...policy.trustedRoots].find(([, root]) => isInside(root, file))

export const isForbiddenSpecifier = (specifier: string) => /^\/|^data:|:\/\//.test(specifier)

/**
 * A leading dot means a path, which is resolved from the importing folder; anything else is taken
 * for a package name, for which that folder plays no part.
 */
export function resolveModule(policy: ModulePolicy, specifier: string, importingFolder: string): string {
  if (isForbiddenSpecifier(specifier)) throw new Error(OUTSIDE)
  return specifier.startsWith('.')
    ? resolveLocalImport(policy, specifier, importingFolder)
    : resolveBareImport(policy, specifier)
}

function resolveLocalImport(policy: ModulePolicy, specifier: string, importingFolder: string): string {
  const base = path.resolve(importingFolder, specifier)
  // Tested on the written path first, so that a specifier leading outside never gets as far as the
  // disk.
  if (!isInside(policy.workspaceRoot, base) && !trustedPackageOf(policy, base)) throw new Error(OUTSIDE)
  const file = resolveCandidate(base)
  if (!file) throw new Error(`Cannot resolve Studio module: ${specifier}`)
  if (isInside(policy.workspaceRoot, file)) {
    assertNoWorkspaceSymlinks(policy.workspaceRoot, file)
    // The real path is compared with the real root, because the workspace root may itself be
    // reached through a link.
    if (!isInside(policy.workspaceRealRoot, realpathSync(file))) throw new Error(OUTSIDE)
  } else if (!trustedPackageOf(policy, realpathSync(file))) throw new Error(OUTSIDE)
  const limit = byteLimit(file)
  if (entryAt(file)!.size > limit) throw new Error(`Studio module exceeds ${inMiB(limit)} MiB`)
  return file
}

/** The file that a path without an extension, or a folder's path, means. */
export function resolveCandidate(base: string): string | undefined {
  // The order decides: the exact path wins, then the path with an extension, then an index file. A
  // folder is no file, so ./card goes on to card/index with each extension.
  const candidates = [
    base,
    ...MODULE_EXTENSIONS.map(extension => base + extension),
    ...MODULE_EXTENSIONS.map(extension => path.join(base, `index${extension}`)),
  ]
  return candidates.find(candidate => {
    const found = entryAt(candidate)
    // A link ends the search, even where a later candidate would be a plain file.
    if (found?.isSymbolicLink()) throw new Error('Workspace symlinks are not allowed')
    return found?.isFile()
  })
}

function resolveBareImport(policy: ModulePolicy, specifier: string): string {
  const packageName = specifier
    .split('/')
    .slice(0, specifier.startsWith('@') ? 2 : 1)
    .join('/')
  const root = policy.trustedRoots.get(packageName)
  if (!root) throw new Error(OUTSIDE)
  let file: string
  try {
    file = resolveFromApplication(specifier)
  } catch {
    // Node's own message may list the requiring files by path; this one names the specifier alone.
    throw new Error(`Cannot resolve trusted Studio runtime: ${specifier}`)
  }
  if (!isInside(root, file)) throw new Error(OUTSIDE)
  return file
}
