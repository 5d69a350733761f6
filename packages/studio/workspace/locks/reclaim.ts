/*
 * Removes lock files that ended processes left in a studio folder. The walk goes through the known
 * places of sets and design systems, and hands each possible file to one check together with the
 * lock kind that belongs there. That check deletes only when the record is valid, has this kind
 * and names a dead process; in doubt the file stays. Folders are listed without following links,
 * so the walk keeps to the tree below the root.
 */
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { codeOf, entryAt, quietly } from '../files/durable.ts'
import { SET_ID, WORKSPACE_SLUG } from '../store/identifiers.ts'
import {
  type LockKind,
  type LockOwner,
  observedRegularFile,
  ownerInName,
  readOwner,
  removeObserved,
  sameFile,
  sameOwner,
} from './lock-owner.ts'

/** Only a missing process is dead; one that may not be signalled is alive. */
export function processIsDefinitelyDead(pid: number): boolean {
  try {
    // Signal 0 delivers nothing and only asks whether the process can be signalled.
    process.kill(pid, 0)
    return false
  } catch (error) {
    // A refusal such as `EPERM` proves that the process exists.
    return codeOf(error) === 'ESRCH'
  }
}

/**
 * Judges one file by its record; `named` is what its file name claims, for temporaries that carry
 * their owner there.
 */
function reclaimCandidate(
  path: string,
  kind: LockKind,
  named?: Pick<LockOwner, 'pid' | 'session'>,
  emptyMayGo = false,
): void {
  const observed = observedRegularFile(path)
  if (!observed) return
  // An empty file names no owner to check, so it goes only where the caller allows it, without any
  // test for a living process.
  if (emptyMayGo && observed.size === 0) {
    removeObserved(path, observed)
    return
  }
  const owner = readOwner(path)
  if (!owner || owner.kind !== kind) return
  if (named && (named.pid !== owner.pid || named.session !== owner.session)) return
  if (!processIsDefinitelyDead(owner.pid)) return
  // The path may have come to hold another file since the first look, so inode and owner must both
  // still match before it is removed.
  quietly(() => {
    const now = readOwner(path)
    if (sameFile(observedRegularFile(path), observed) && now && sameOwner(now, owner))
      removeObserved(path, observed)
  })
}

/**
 * Takes only names that carry this kind, so a folder shared by two kinds needs one call for each.
 */
function reclaimOrphanTemporaries(folder: string, kind: LockKind): void {
  for (const name of filesIn(folder)) {
    const named = ownerInName(name)
    if (named?.kind === kind) reclaimCandidate(join(folder, name), kind, named)
  }
}

/** Names in sorted order; a missing folder, a link or a file has none. */
function entriesIn(folder: string, kind: 'isFile' | 'isDirectory'): string[] {
  if (!entryAt(folder)?.isDirectory()) return []
  return readdirSync(folder, { withFileTypes: true })
    .filter(entry => entry[kind]())
    .map(entry => entry.name)
    .sort()
}
const filesIn = (folder: string) => entriesIn(folder, 'isFile')
const foldersIn = (folder: string) => entriesIn(folder, 'isDirectory')

function reclaimJsonLocks(folder: string, kind: LockKind): void {
  for (const name of filesIn(folder).filter(name => name.endsWith('.json.lock')))
    reclaimCandidate(join(folder, name), kind)
  reclaimOrphanTemporaries(folder, kind)
}

/** Removes the locks and lock temporaries below a studio folder whose owner process is dead. */
export function reclaimDeadQuorvaneTransactionLocks(root: string): void {
  const sets = join(root, 'sets')
  for (const id of foldersIn(sets).filter(id => SET_ID.test(id))) {
    // Only this call lets an empty lock go; an empty one of a design system stays.
    reclaimCandidate(join(sets, id, 'set.json.lock'), 'project-manifest', undefined, true)
    reclaimOrphanTemporaries(join(sets, id), 'project-manifest')
  }
  // Nothing here takes the locks of design systems any more, but earlier installations left some.
  const systems = join(root, 'design-systems')
  for (const slug of foldersIn(systems).filter(slug => WORKSPACE_SLUG.test(slug))) {
    const system = join(systems, slug)
    reclaimCandidate(join(system, 'head-transactions.lock'), 'design-system-head')
    reclaimCandidate(join(system, 'catalog.json.lock'), 'design-system-catalog')
    reclaimOrphanTemporaries(system, 'design-system-head')
    reclaimOrphanTemporaries(system, 'design-system-catalog')
    reclaimJsonLocks(join(system, 'journals'), 'design-system-journal')
    reclaimJsonLocks(join(system, 'official'), 'design-system-official')
    for (const id of foldersIn(join(system, 'shadows'))) {
      const shadow = join(system, 'shadows', id)
      reclaimCandidate(join(shadow, 'manifest.json.lock'), 'design-system-shadow')
      reclaimOrphanTemporaries(shadow, 'design-system-shadow')
      reclaimJsonLocks(join(shadow, 'revisions'), 'design-system-shadow')
    }
  }
}
