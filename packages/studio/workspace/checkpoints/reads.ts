import * as fs from 'node:fs'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { entryAt } from '../files/durable.ts'
import { FileMemory } from '../files/file-memory.ts'
import type { ProjectReads } from '../store/project-reads.ts'
import type { WorkspaceSet } from '../store/records.ts'
import { requireProject } from '../store/require-project.ts'
import { blobFolder, readBlob } from './blobs.ts'
import {
  assertCheckpoint,
  type BlobReference,
  type BlobReferences,
  referencesOf,
  type WorkspaceCheckpoint,
} from './record.ts'

const VERSION_FILE = /^\d{4,}\.json$/
export const versionFile = (n: number) => `${String(n).padStart(4, '0')}.json`

/** A record that can't be read; it is kept, and its version can't be restored. */
export interface UnreadableCheckpoint {
  n: number
  /** When its file was written. */
  at: string
  error: Error
}

interface CheckpointHistory {
  checkpoints: WorkspaceCheckpoint[]
  unreadable: UnreadableCheckpoint[]
}

function versionNames(folder: string): string[] {
  if (!entryAt(folder)) return []
  return fs
    .readdirSync(folder, { withFileTypes: true })
    .filter(entry => entry.isFile() && VERSION_FILE.test(entry.name))
    .map(entry => entry.name)
    .sort()
}

function* readRecords(
  store: ProjectReads,
  setId: string,
): Generator<WorkspaceCheckpoint | UnreadableCheckpoint> {
  const folder = store.checkpointPath(setId, 'versions')
  let previous: WorkspaceCheckpoint | undefined
  for (const name of versionNames(folder)) {
    try {
      previous = readRecord(folder, name, previous)
      yield previous
    } catch (error) {
      const at = entryAt(join(folder, name))?.mtime.toISOString() ?? ''
      yield { n: Number.parseInt(name, 10), at, error: error as Error }
    }
  }
}

/** Everything that was recorded, ascending by number. */
export function checkpointHistory(store: ProjectReads, setId: string): CheckpointHistory {
  const history: CheckpointHistory = { checkpoints: [], unreadable: [] }
  for (const record of readRecords(store, setId)) {
    if ('error' in record) history.unreadable.push(record)
    else history.checkpoints.push(record)
  }
  history.checkpoints.sort((a, b) => a.n - b.n)
  return history
}

/** For whoever needs the whole history: one bad record fails it. */
export function listWorkspaceCheckpoints(store: ProjectReads, setId: string): WorkspaceCheckpoint[] {
  store.requireSet(setId)
  const { checkpoints, unreadable } = checkpointHistory(store, setId)
  if (unreadable[0]) throw unreadable[0].error
  return checkpoints
}

/** Numbers are never reused, also after the head went back or a record was damaged. */
export const nextCheckpointNumber = (store: ProjectReads, setId: string): number =>
  versionNames(store.checkpointPath(setId, 'versions')).reduce(
    (highest, name) => Math.max(highest, Number.parseInt(name, 10)),
    0,
  ) + 1

const SLICE_MS = 8

/**
 * Hundreds of large records take seconds to read for the first time after a start. Awaited when a project is opened,
 * this reads them while everything else goes on; whatever lists them afterwards is quick.
 */
export async function prepareWorkspaceCheckpoints(store: ProjectReads, setId: string): Promise<void> {
  let sliceEnd = performance.now() + SLICE_MS
  for (const _ of readRecords(store, setId)) {
    if (performance.now() < sliceEnd) continue
    await setImmediate()
    sliceEnd = performance.now() + SLICE_MS
  }
}

// A project's history only grows: its older records are checked once, and shared, so nobody may change them.
const records = new FileMemory<WorkspaceCheckpoint>(5000)

function readRecord(folder: string, name: string, previous?: WorkspaceCheckpoint): WorkspaceCheckpoint {
  const path = join(folder, name)
  const readAt = Date.now()
  const entry = fs.lstatSync(path)
  const known = records.recall(path, entry)
  if (known) return known
  const text = fs.readFileSync(path, 'utf8')
  let record: unknown
  try {
    record = JSON.parse(text)
  } catch {
    throw new Error(`Invalid workspace checkpoint: ${name}`)
  }
  assertCheckpoint(record, name)
  if (previous) shareReferences(record.files, previous.files)
  freeze(record)
  records.keep(path, entry, readAt, record)
  return record
}

/** Neighbours differ in a few files; thousands of equal references would fill the memory. */
function shareReferences(files: BlobReferences, previous: BlobReferences): void {
  for (const path in files) {
    const before = previous[path]
    if (before?.sha256 === files[path]!.sha256 && before.bytes === files[path]!.bytes) files[path] = before
  }
}

function freeze(value: unknown): void {
  if (typeof value !== 'object' || value === null || Object.isFrozen(value)) return
  Object.freeze(value)
  for (const member of Object.values(value)) freeze(member)
}

/** One checkpoint, whatever the others look like; nothing when there is none of that number. */
export function findCheckpoint(
  store: ProjectReads,
  setId: string,
  n: number,
): WorkspaceCheckpoint | undefined {
  const folder = store.checkpointPath(setId, 'versions')
  const name = versionFile(n)
  return entryAt(join(folder, name))?.isFile() ? readRecord(folder, name) : undefined
}

/** The checkpoint that a manifest's head names. */
export function headCheckpointOf(store: ProjectReads, set: WorkspaceSet): WorkspaceCheckpoint | undefined {
  if (set.headCheckpoint === null) return undefined
  const head = findCheckpoint(store, set.id, set.headCheckpoint)
  if (!head) throw new Error('Workspace accepted checkpoint is missing')
  return head
}

function requireAccepted(store: ProjectReads, projectId: string): WorkspaceCheckpoint {
  const head = headCheckpointOf(store, requireProject(store, projectId))
  if (!head) throw new Error('Workspace project has no accepted checkpoint')
  return head
}

/** A copy of a checkpoint, after every blob that it references was proved. */
export function validateWorkspaceCheckpoint(
  store: ProjectReads,
  projectId: string,
  n: number,
): WorkspaceCheckpoint {
  requireProject(store, projectId)
  const checkpoint = findCheckpoint(store, projectId, n)
  if (!checkpoint) throw new Error('Prepared workspace checkpoint is missing')
  const folder = blobFolder(store, projectId)
  for (const reference of referencesOf(checkpoint)) readBlob(folder, reference)
  return structuredClone(checkpoint)
}

export function readWorkspaceCheckpointFile(
  store: ProjectReads,
  projectId: string,
  checkpoint: WorkspaceCheckpoint,
  path: string,
): Buffer {
  if (!Object.hasOwn(checkpoint.files, path)) throw new Error('Workspace checkpoint file is missing')
  return readBlob(blobFolder(store, projectId), checkpoint.files[path]!)
}

export function readAcceptedWorkspaceFile(store: ProjectReads, projectId: string, path: string): Buffer {
  const { files } = requireAccepted(store, projectId)
  if (!Object.hasOwn(files, path)) throw new Error('Workspace accepted file is missing')
  return readBlob(blobFolder(store, projectId), files[path]!)
}

function readAll<T>(
  store: ProjectReads,
  projectId: string,
  references: Record<string, BlobReference>,
  decode: (bytes: Buffer) => T,
): Map<string, T> {
  const folder = blobFolder(store, projectId)
  return new Map(Object.entries(references).map(([key, blob]) => [key, decode(readBlob(folder, blob))]))
}

export const readAcceptedWorkspaceFiles = (store: ProjectReads, projectId: string): Map<string, Buffer> =>
  readAll(store, projectId, requireAccepted(store, projectId).files, bytes => bytes)

const text = (bytes: Buffer) => bytes.toString('utf8')

/** Documents by screen id; none without an accepted checkpoint. */
export function readAcceptedWorkspaceProjections(
  store: ProjectReads,
  projectId: string,
): Map<string, string> {
  const head = headCheckpointOf(store, requireProject(store, projectId))
  return readAll(store, projectId, head?.projections ?? {}, text)
}

export function readAcceptedWorkspacePageDocument(
  store: ProjectReads,
  projectId: string,
  key: string,
): string | undefined {
  const pages = headCheckpointOf(store, requireProject(store, projectId))?.pages ?? {}
  return Object.hasOwn(pages, key) ? text(readBlob(blobFolder(store, projectId), pages[key]!)) : undefined
}
