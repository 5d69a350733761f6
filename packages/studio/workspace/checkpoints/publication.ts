// A commit or restore becomes visible by renames in one project folder. They are written down first, and the next
// manifest waits under a name of its own until the last of them: while it is there, the operation hasn't happened,
// and whatever moved goes back.
import { randomUUID } from 'node:crypto'
import { mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { entryAt, flushFolder, quietly, writeFlushed } from '../files/durable.ts'
import { jsonText, readJson } from '../files/json.ts'
import { removeTree } from '../files/remove-tree.ts'
import type { WorkspaceSet } from '../store/records.ts'

/** Both paths are relative to the project's folder. */
type Move = readonly [from: string, to: string]

const incomingFolder = (token: string) => `incoming-${token}`
const waitingManifest = (token: string) => `set.json.${token}.tmp`
const movesFile = (project: string, token: string) => join(project, incomingFolder(token), 'moves.json')

export class Publication {
  private readonly token = randomUUID()
  private readonly removed: Move[] = []
  private readonly added: Move[] = []
  /** What is new is built here, and what it replaces stays here until the operation is done. */
  readonly incoming: string

  constructor(private readonly project: string) {
    this.incoming = join(project, incomingFolder(this.token))
    mkdirSync(this.incoming)
  }

  /** Takes away a file or folder of the project, if it is there. */
  remove(path: string): void {
    if (entryAt(join(this.project, path)))
      this.removed.push([path, `${incomingFolder(this.token)}/old-${this.removed.length}`])
  }

  /** Answers where to build the file or folder that gets this place, which must be free by then. */
  add(path: string): string {
    const built = `${incomingFolder(this.token)}/new-${this.added.length}`
    this.added.push([built, path])
    return join(this.project, built)
  }

  /** All or nothing; once the manifest has moved, nothing that follows can fail the operation. */
  publish(next: WorkspaceSet): void {
    const { project, token } = this
    const waiting = join(project, waitingManifest(token))
    const moves = [...this.removed, ...this.added]
    writeFlushed(add => {
      add(movesFile(project, token), jsonText(moves))
      add(waiting, jsonText(next))
    })
    flushFolder(this.incoming)
    flushFolder(project)
    for (const [from, to] of moves) renameSync(join(project, from), join(project, to))
    for (const folder of new Set(moves.flat().map(path => dirname(path)))) flushFolder(join(project, folder))
    renameSync(waiting, join(project, 'set.json'))
    quietly(() => flushFolder(project))
  }
}

const WAITING_MANIFEST = /^set\.json\.([0-9a-f-]{36})\.tmp$/
// Earlier releases swapped whole folders, under names of their own.
const STAGE = /^incoming-|^(?:workspace|projections)\.(?:commit|restore)-/
const PREVIOUS = /^(workspace|projections)\.previous-/

/** Whether something in a project's folder waits to be settled. */
export const isUnsettled = (project: string): boolean =>
  readdirSync(project).some(name => [WAITING_MANIFEST, STAGE, PREVIOUS].some(form => form.test(name)))

/**
 * Brings a project back to exactly the state before or after an operation that ended half-way, and removes its
 * stages. For a caller that holds the project's lock, under which no other operation can be under way.
 */
export function settleProject(project: string): void {
  for (const name of readdirSync(project)) {
    const token = WAITING_MANIFEST.exec(name)?.[1]
    if (token) undo(project, token)
  }
  for (const name of readdirSync(project)) {
    const folder = PREVIOUS.exec(name)?.[1]
    if (folder && !entryAt(join(project, folder))) renameSync(join(project, name), join(project, folder))
    else if (folder || STAGE.test(name)) removeTree(join(project, name))
  }
}

/** Each move shows by itself whether it was made, so an interrupted undo is simply taken up again. */
function undo(project: string, token: string): void {
  const moves = (readJson(movesFile(project, token)) ?? []) as Move[]
  for (const [from, to] of moves.reverse())
    if (!entryAt(join(project, from)) && entryAt(join(project, to)))
      renameSync(join(project, to), join(project, from))
  rmSync(join(project, waitingManifest(token)))
}
