import { mkdirSync, readdirSync } from 'node:fs'
import { join } from 'node:path'
import type { ReviewStatus } from '@shared/studio/project.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { entryAt, flushFolder, quietly, writeFlushed } from '../files/durable.ts'
import { jsonText } from '../files/json.ts'
import { lastingNames, withGivenNames } from '../screens/names.ts'
import { assertWorkspaceSet, type WorkspaceSet } from '../store/records.ts'
import type { WorkspaceStore } from '../store/workspace-store.ts'
import { byName, scanWorkspace } from '../tree/scan.ts'
import { changedPathsBetween } from '../tree/snapshot.ts'
import { blobFolder, type CheckpointFile, writeBlobs } from './blobs.ts'
import {
  checkpointFilesFromDocuments,
  type Documents,
  fitPageDocuments,
  validatePageDocuments,
  validateProjectionDocuments,
} from './documents.ts'
import { Publication, settleProject } from './publication.ts'
import { findCheckpoint, headCheckpointOf, nextCheckpointNumber, versionFile } from './reads.ts'
import {
  assertCheckpoint,
  type BlobReferences,
  MAX_CHECKPOINT_BYTES,
  sumBytes,
  type WorkspaceCheckpoint,
} from './record.ts'

export interface CommitInput {
  instruction: string
  receipt: string
  reviewStatus: ReviewStatus
  /** In frame order. */
  screens: readonly WorkspaceScreen[]
  /** Exactly one for each screen, by screen id. */
  projectionDocuments: Documents<string>
  /** Kept as far as they fit. */
  pageDocuments?: Documents<string>
  /** Recorded instead of a scan of the working tree. */
  sourceDocuments?: Documents<Uint8Array>
}

/** New contents of working-tree files, or null for those that go. */
export type TreeChanges = ReadonlyMap<string, string | null>

/** Turns the working tree into the project's next checkpoint and makes it the head, all or nothing. */
export const commitWorkspace = (
  store: WorkspaceStore,
  setId: string,
  input: CommitInput,
): WorkspaceCheckpoint =>
  store.withProjectManifestLock(setId, () => commitWorkspaceUnlocked(store, setId, input))

/** For a caller that holds the project's lock. */
export function commitWorkspaceUnlocked(
  store: WorkspaceStore,
  setId: string,
  input: CommitInput,
  treeChanges?: TreeChanges,
): WorkspaceCheckpoint {
  const set = store.requireSet(setId)
  settleProject(store.setPath(setId))
  const files = input.sourceDocuments
    ? checkpointFilesFromDocuments(input.sourceDocuments)
    : scanWorkspace(store.workspacePath(setId), set.origin)
  return publishCheckpoint(store, set, files, input, treeChanges)
}

/** For a caller that holds the lock of a settled project. The tree changes with the head or not at all. */
export function publishCheckpoint(
  store: WorkspaceStore,
  set: WorkspaceSet,
  filesBefore: readonly CheckpointFile[],
  input: Omit<CommitInput, 'sourceDocuments'>,
  treeChanges: TreeChanges = new Map(),
): WorkspaceCheckpoint {
  const files = changedFiles(filesBefore, treeChanges)
  const setId = set.id
  const project = store.setPath(setId)
  const projections = validateProjectionDocuments(input.screens, input.projectionDocuments)
  const needed = sumBytes(files) + sumBytes(projections)
  if (needed > MAX_CHECKPOINT_BYTES) throw new Error('Checkpoint exceeds 1 GiB')
  const pages = fitPageDocuments(
    validatePageDocuments(input.pageDocuments ?? {}),
    MAX_CHECKPOINT_BYTES - needed,
  )

  const n = nextCheckpointNumber(store, setId)
  const accepted = acceptedCheckpoint(store, set)
  const givenNames =
    set.givenNames && accepted ? lastingNames(set, accepted.files, input.screens) : set.givenNames
  try {
    const publication = new Publication(project)
    mkdirSync(store.checkpointPath(setId, 'versions'), { recursive: true })
    flushFolder(store.checkpointPath(setId))
    const blobs = writeBlobs(blobFolder(store, setId), publication.incoming, [files, projections, pages])
    const record = newRecord(n, { ...input, screens: withGivenNames(input.screens, givenNames) }, blobs)
    const { frameOrder, screens, reviewStatus } = record.setManifest
    const next: WorkspaceSet = {
      ...set,
      ...(givenNames && { givenNames }),
      updatedAt: record.at,
      frameOrder,
      screens,
      headCheckpoint: n,
      reviewStatus,
      draft: null,
    }
    // What their readers refuse would make the project unreadable.
    assertCheckpoint(record, versionFile(n))
    assertWorkspaceSet(next)
    stageProjections(publication, store.setPath(setId, 'projections'), projections, accepted?.projections)
    writeFlushed(add => {
      add(publication.add(`checkpoints/versions/${versionFile(n)}`), jsonText(record))
      for (const [path, contents] of treeChanges) {
        publication.remove(`workspace/${path}`)
        if (contents !== null) add(publication.add(`workspace/${path}`), contents)
      }
    })
    publication.publish(next)
    quietly(() => settleProject(project))
    return record
  } catch (error) {
    quietly(() => settleProject(project))
    if (set.draft) quietly(() => store.markDraftRecoverableWhileLocked(setId, 'checkpoint_publish'))
    throw error
  }
}

function changedFiles(files: readonly CheckpointFile[], changes: TreeChanges): readonly CheckpointFile[] {
  if (!changes.size) return files
  const written = [...changes].flatMap(([path, text]) =>
    text === null ? [] : [[path, Buffer.from(text)] as const],
  )
  return [
    ...files.filter(({ path }) => !changes.has(path)),
    ...checkpointFilesFromDocuments(new Map(written)),
  ].sort((a, b) => byName(a.path, b.path))
}

function newRecord(
  n: number,
  { instruction, receipt, reviewStatus, screens }: Omit<CommitInput, 'sourceDocuments'>,
  [files = {}, projections = {}, pages = {}]: BlobReferences[],
): WorkspaceCheckpoint {
  const frameOrder = screens.map(screen => screen.id)
  return {
    n,
    at: new Date().toISOString(),
    instruction,
    receipt,
    reviewStatus,
    setManifest: { frameOrder, screens: [...screens], reviewStatus },
    files,
    projections,
    ...(Object.keys(pages).length > 0 && { pages }),
  }
}

/** None when the head can't be read: then every document is written again. */
function acceptedCheckpoint(store: WorkspaceStore, set: WorkspaceSet): WorkspaceCheckpoint | undefined {
  try {
    return headCheckpointOf(store, set)
  } catch {
    return undefined
  }
}

/**
 * One folder for each screen id, holding its document. What the project shows already stays where it is, so that a
 * change of one screen among many is a small one.
 */
export function stageProjections(
  publication: Publication,
  shown: string,
  projections: readonly CheckpointFile[],
  accepted: BlobReferences = {},
): void {
  const isShown = ({ bytes, path, sha256 }: CheckpointFile) =>
    Object.hasOwn(accepted, path) &&
    accepted[path]!.sha256 === sha256 &&
    entryAt(join(shown, path, 'document.html'))?.size === bytes
  const kept = new Set(projections.filter(isShown).map(({ path }) => path))
  mkdirSync(shown, { recursive: true })
  for (const name of readdirSync(shown)) if (!kept.has(name)) publication.remove(`projections/${name}`)
  writeFlushed(add => {
    for (const projection of projections) {
      if (kept.has(projection.path)) continue
      const folder = publication.add(`projections/${projection.path}`)
      mkdirSync(folder)
      add(join(folder, 'document.html'), projection.read().bytes)
    }
  })
}

/** The hash of every file that a checkpoint would record now, by its path. */
export const workspaceHashes = (store: WorkspaceStore, setId: string): Map<string, string> =>
  new Map(
    scanWorkspace(store.workspacePath(setId), store.requireSet(setId).origin).map(file => [
      file.path,
      file.sha256 ?? file.read().sha256,
    ]),
  )

/** Working-tree paths that differ from the accepted checkpoint, whoever wrote them. */
export function workspaceChangesSinceHead(store: WorkspaceStore, setId: string): string[] {
  const { headCheckpoint } = store.requireSet(setId)
  const head = headCheckpoint === null ? undefined : findCheckpoint(store, setId, headCheckpoint)
  const accepted = new Map(Object.entries(head?.files ?? {}).map(([path, { sha256 }]) => [path, sha256]))
  return changedPathsBetween(accepted, workspaceHashes(store, setId))
}

/** References are the application's, and nobody's work. */
export const holdsWork = (changedPaths: readonly string[]): boolean =>
  changedPaths.some(path => !path.startsWith('references/'))
