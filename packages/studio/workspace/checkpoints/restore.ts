import { mkdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { CANVAS_STATE_FILE } from '../canvases/canvas-state.ts'
import { entryAt, flushFolder, quietly, writeFlushed } from '../files/durable.ts'
import { type WorkspaceStore, withHead } from '../store/workspace-store.ts'
import { restoreContextWritable } from '../tree/context-lock.ts'
import { blobFolder, proveBlob, readBlob } from './blobs.ts'
import { stageProjections } from './commit.ts'
import { Publication, settleProject } from './publication.ts'
import { listWorkspaceCheckpoints } from './reads.ts'
import { type BlobReferences, pathInside, type WorkspaceCheckpoint } from './record.ts'

/** Makes an earlier checkpoint the project's working state and head again; no new checkpoint is written. */
export const restoreWorkspaceCheckpoint = (
  store: WorkspaceStore,
  setId: string,
  n: number,
): WorkspaceCheckpoint =>
  store.withProjectManifestLock(setId, () => restoreWorkspaceCheckpointUnlocked(store, setId, n))

/** For a caller that holds the project's lock. */
export function restoreWorkspaceCheckpointUnlocked(
  store: WorkspaceStore,
  setId: string,
  n: number,
): WorkspaceCheckpoint {
  const project = store.setPath(setId)
  settleProject(project)
  const workspace = store.workspacePath(setId)
  restoreContextWritable(workspace)
  const checkpoint = listWorkspaceCheckpoints(store, setId).find(checkpoint => checkpoint.n === n)
  if (!checkpoint) throw new Error('Workspace checkpoint not found')
  const blobs = blobFolder(store, setId)
  const { files, projections } = checkpoint
  // One damaged blob refuses the restore before anything is written.
  for (const reference of [...Object.values(files), ...Object.values(projections)])
    proveBlob(blobs, reference)

  const publication = new Publication(project, 'restore')
  try {
    stageWorkspace(publication.stage('workspace'), blobs, files)
    keepCanvasState(workspace, publication.stage('workspace'))
    stageProjections(
      publication.stage('projections'),
      Object.entries(projections).map(([path, reference]) => ({
        path,
        bytes: reference.bytes,
        read: () => ({ bytes: readBlob(blobs, reference), sha256: reference.sha256 }),
      })),
    )
    const next = withHead(store.requireSet(setId), n, checkpoint.setManifest)
    publication.publish(next, ['workspace', 'projections'])
  } catch (error) {
    quietly(() => settleProject(project))
    throw error
  }
  quietly(() => settleProject(project))
  return structuredClone(checkpoint)
}

function stageWorkspace(stage: string, blobs: string, files: BlobReferences): void {
  mkdirSync(stage)
  const made = new Set([stage])
  writeFlushed(add => {
    for (const [path, reference] of Object.entries(files)) {
      const target = pathInside(stage, path)
      const folder = dirname(target)
      if (!made.has(folder)) {
        mkdirSync(folder, { recursive: true })
        made.add(folder)
      }
      add(target, readBlob(blobs, reference))
    }
  })
  for (const folder of made) flushFolder(folder)
}

/** The saved arrangement of an imported canvas belongs to the project, though no checkpoint records it. */
function keepCanvasState(workspace: string, stage: string): void {
  const state = join(workspace, CANVAS_STATE_FILE)
  const kept = join(stage, CANVAS_STATE_FILE)
  if (entryAt(state)?.isFile() && !entryAt(kept)) writeFlushed(add => add(kept, readFileSync(state)))
}
