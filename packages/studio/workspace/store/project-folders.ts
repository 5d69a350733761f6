// A project comes and goes by one rename of its whole folder, so that a process that ends half-way leaves either the
// project or a folder whose name says that it may go.
import { randomUUID } from 'node:crypto'
import { mkdirSync, readdirSync, renameSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { isUnsettled, settleProject } from '../checkpoints/publication.ts'
import { flushFolder, quietly, writeFlushed } from '../files/durable.ts'
import { jsonText } from '../files/json.ts'
import { removeTree } from '../files/remove-tree.ts'
import { processIsDefinitelyDead, reclaimDeadQuorvaneTransactionLocks } from '../locks/reclaim.ts'
import { withQuorvaneFileLock } from '../locks/transaction-lock.ts'
import { SET_ID } from './identifiers.ts'
import type { WorkspaceSet } from './records.ts'

const DELETED = /^deleted-/
/** Names its maker, because another process may be at work on it right now. */
const UNFINISHED = /^creating-(\d+)-/

export function createProject(sets: string, set: WorkspaceSet): void {
  const unfinished = join(sets, `creating-${process.pid}-${randomUUID()}`)
  try {
    for (const folder of ['workspace', 'context', 'checkpoints/blobs', 'projections'])
      mkdirSync(join(unfinished, folder), { recursive: true })
    writeFlushed(add => add(join(unfinished, 'set.json'), jsonText(set)))
    flushFolder(unfinished)
    renameSync(unfinished, join(sets, set.id))
  } catch (error) {
    quietly(() => removeTree(unfinished))
    throw error
  }
  quietly(() => flushFolder(sets))
}

/** Files that can't be removed now go at the next start. */
export function deleteProject(project: string): void {
  const deleted = join(dirname(project), `deleted-${randomUUID()}`)
  renameSync(project, deleted)
  quietly(() => removeTree(deleted))
}

export const withProjectLock = <T>(project: string, action: () => T): T =>
  withQuorvaneFileLock(join(project, 'set.json'), 'project-manifest', 'Workspace checkpoint', action)

/** Finishes or takes back what a process that ended half-way left behind. */
export function settleInterruptedWork(root: string): void {
  reclaimDeadQuorvaneTransactionLocks(root)
  const sets = join(root, 'sets')
  for (const entry of readdirSync(sets, { withFileTypes: true }).filter(entry => entry.isDirectory())) {
    const project = join(sets, entry.name)
    const maker = UNFINISHED.exec(entry.name)?.[1]
    // A project that another process works on, or that can't be mended now, doesn't keep the others closed.
    quietly(() => {
      if (DELETED.test(entry.name) || (maker && processIsDefinitelyDead(Number(maker)))) removeTree(project)
      else if (SET_ID.test(entry.name) && isUnsettled(project))
        withProjectLock(project, () => settleProject(project))
    })
  }
}
