// A project comes and goes by one rename of its whole folder, so that a process that ends half-way leaves either the
// project or a folder whose name says that it may go.
import { randomUUID } from 'node:crypto'
import { constants, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { cp } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { isUnsettled, settleProject } from '../checkpoints/publication.ts'
import { flushFolder, quietly, writeFlushed } from '../files/durable.ts'
import { jsonText, readJson } from '../files/json.ts'
import { removeTree } from '../files/remove-tree.ts'
import { processIsDefinitelyDead, reclaimDeadQuorvaneTransactionLocks } from '../locks/reclaim.ts'
import { withQuorvaneFileLock } from '../locks/transaction-lock.ts'
import { SET_ID } from './identifiers.ts'
import { isWorkspaceSet, type WorkspaceSet } from './records.ts'

const DELETED = /^deleted-/
/** Names its maker, because another process may be at work on it right now. */
const UNFINISHED = /^creating-(\d+)-/

/** In a project that is not whole yet: the number of the process that makes it. */
const MAKER = 'maker'

const unfinishedFolder = (sets: string) => join(sets, `creating-${process.pid}-${randomUUID()}`)

export function createProject(sets: string, set: WorkspaceSet, isWhole = true): void {
  const unfinished = unfinishedFolder(sets)
  try {
    for (const folder of ['workspace', 'context', 'checkpoints/blobs', 'projections'])
      mkdirSync(join(unfinished, folder), { recursive: true })
    writeFlushed(add => {
      add(join(unfinished, 'set.json'), jsonText(set))
      if (!isWhole) add(join(unfinished, MAKER), `${process.pid}`)
    })
    flushFolder(unfinished)
    renameSync(unfinished, join(sets, set.id))
  } catch (error) {
    quietly(() => removeTree(unfinished))
    throw error
  }
  quietly(() => flushFolder(sets))
}

export const finishProject = (project: string): void => rmSync(join(project, MAKER), { force: true })

/** Lends a copy of a project's working tree, in which a change can be tried that the tree gets with its checkpoint. */
export async function withCopyOfTree<Result>(
  project: string,
  work: (copy: string) => Promise<Result>,
): Promise<Result> {
  const copy = unfinishedFolder(dirname(project))
  try {
    await cp(join(project, 'workspace'), copy, { recursive: true, mode: constants.COPYFILE_FICLONE })
    return await work(copy)
  } finally {
    quietly(() => removeTree(copy))
  }
}

/** Its maker died before the first checkpoint. */
function isRemnant(project: string): boolean {
  const maker = readJson(join(project, MAKER))
  if (typeof maker !== 'number' || !processIsDefinitelyDead(maker)) return false
  const set = readJson(join(project, 'set.json'))
  return isWorkspaceSet(set) && set.headCheckpoint === null && !set.draft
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
      else if (SET_ID.test(entry.name)) {
        if (isUnsettled(project)) withProjectLock(project, () => settleProject(project))
        if (isRemnant(project)) deleteProject(project)
      }
    })
  }
}
