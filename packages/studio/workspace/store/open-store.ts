import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { isUnsettled, settleProject } from '../checkpoints/publication.ts'
import { quietly, removeTree } from '../files/durable.ts'
import { reclaimDeadQuorvaneTransactionLocks } from '../locks/reclaim.ts'
import { withQuorvaneFileLock } from '../locks/transaction-lock.ts'
import { SET_ID } from './identifiers.ts'

/** A project that the founder deleted, while its files are being removed. */
export const DELETED_PROJECT = 'deleted-'

export const withProjectLock = <T>(project: string, action: () => T): T =>
  withQuorvaneFileLock(join(project, 'set.json'), 'project-manifest', 'Workspace checkpoint', action)

/** Finishes or takes back what a process that ended half-way left behind. */
export function settleInterruptedWork(root: string): void {
  reclaimDeadQuorvaneTransactionLocks(root)
  const sets = join(root, 'sets')
  for (const entry of readdirSync(sets, { withFileTypes: true }).filter(entry => entry.isDirectory())) {
    const project = join(sets, entry.name)
    // A project that another process works on, or that can't be mended now, doesn't keep the others closed.
    quietly(() => {
      if (entry.name.startsWith(DELETED_PROJECT)) removeTree(project)
      else if (SET_ID.test(entry.name) && isUnsettled(project))
        withProjectLock(project, () => settleProject(project))
    })
  }
}
