// A commit or restore becomes visible by renames in one project folder. The next manifest waits under a name of its
// own until the last of them: while it is there, the operation hasn't happened, and whatever moved goes back.
import { randomUUID } from 'node:crypto'
import { mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { entryAt, flushFolder, quietly, removeTree, writeFlushed } from '../files/durable.ts'
import { jsonText, readJson } from '../files/json.ts'
import type { WorkspaceSet } from '../store/records.ts'

export type StagedFolder = 'workspace' | 'projections'
type Operation = 'commit' | 'restore'

const FOLDERS: readonly StagedFolder[] = ['workspace', 'projections']
export const versionFile = (n: number) => `${String(n).padStart(4, '0')}.json`
const versionPath = (project: string, n: number) => join(project, 'checkpoints', 'versions', versionFile(n))

// A restore points to a record that stays; only a commit's own record goes when the commit is undone.
const waitingManifest = (operation: Operation, token: string) =>
  `set.json.${operation === 'restore' ? 'restore-' : ''}${token}.tmp`
const WAITING_MANIFEST = /^set\.json\.(restore-)?([0-9a-f-]{36})\.tmp$/
const STAGE = /^(?:workspace|projections)\.(?:commit|restore)-|^incoming-/
const PREVIOUS = /^(workspace|projections)\.previous-/

export class Publication {
  private readonly token = randomUUID()
  /** Blobs are written here before they get their names. */
  readonly incoming: string

  constructor(
    private readonly project: string,
    private readonly operation: Operation,
  ) {
    this.incoming = join(project, `incoming-${this.token}`)
  }

  /** Where the next contents of a folder are built. */
  stage(folder: StagedFolder): string {
    return join(this.project, `${folder}.${this.operation}-${this.token}`)
  }

  /** All or nothing; once the manifest has moved, nothing that follows can fail the operation. */
  publish(next: WorkspaceSet, folders: readonly StagedFolder[], record?: { n: number; text: string }): void {
    const { project, token } = this
    const waiting = join(project, waitingManifest(this.operation, token))
    const recordPath = record && versionPath(project, record.n)
    const temporary = `${recordPath}.${token}.tmp`
    writeFlushed(add => {
      if (record) add(temporary, record.text)
      add(waiting, jsonText(next))
    })
    flushFolder(project)
    for (const folder of folders) {
      const target = join(project, folder)
      // An undo needs something to put back.
      if (!entryAt(target)) mkdirSync(target)
      renameSync(target, join(project, `${folder}.previous-${token}`))
      renameSync(this.stage(folder), target)
    }
    if (recordPath) {
      renameSync(temporary, recordPath)
      flushFolder(join(project, 'checkpoints', 'versions'))
    }
    flushFolder(project)
    renameSync(waiting, join(project, 'set.json'))
    quietly(() => flushFolder(project))
  }
}

/**
 * Brings a project back to exactly the state before or after an operation that ended half-way, and removes its
 * stages. For a caller that holds the project's lock, under which no other operation can be under way.
 */
export function settleProject(project: string): void {
  const names = readdirSync(project)
  for (const name of names) {
    const waiting = WAITING_MANIFEST.exec(name)
    if (waiting) undo(project, name, waiting[1] ? 'restore' : 'commit', waiting[2]!)
  }
  for (const name of names) {
    const folder = PREVIOUS.exec(name)?.[1]
    if (!folder || !entryAt(join(project, name))) continue
    if (entryAt(join(project, folder))) removeTree(join(project, name))
    else renameSync(join(project, name), join(project, folder))
  }
  for (const name of readdirSync(project)) if (STAGE.test(name)) removeTree(join(project, name))
  const versions = join(project, 'checkpoints', 'versions')
  if (!entryAt(versions)) return
  for (const name of readdirSync(versions)) if (name.endsWith('.tmp')) rmSync(join(versions, name))
}

/** The waiting manifest goes last, so that an interrupted undo is taken up again. */
function undo(project: string, waiting: string, operation: Operation, token: string): void {
  for (const folder of FOLDERS) {
    const target = join(project, folder)
    const previous = join(project, `${folder}.previous-${token}`)
    if (!entryAt(previous)) continue
    if (entryAt(target)) {
      const stage = join(project, `${folder}.${operation}-${token}`)
      removeTree(stage)
      renameSync(target, stage)
    }
    renameSync(previous, target)
  }
  const next = readJson(join(project, waiting)) as Partial<WorkspaceSet> | undefined
  if (operation === 'commit' && next?.headCheckpoint) {
    const record = versionPath(project, next.headCheckpoint)
    const { at } = (readJson(record) ?? {}) as { at?: string }
    if (at !== undefined && at === next.updatedAt) rmSync(record)
  }
  rmSync(join(project, waiting))
}

/** Whether something in a project's folder waits to be settled. */
export const isUnsettled = (project: string): boolean =>
  readdirSync(project).some(name => WAITING_MANIFEST.test(name) || STAGE.test(name) || PREVIOUS.test(name))
