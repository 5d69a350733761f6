import { quietly } from '../files/durable.ts'
import { keepUnreadable } from '../files/json.ts'
import { withGivenNames } from '../screens/names.ts'
import { manifestFromRemains } from '../store/damaged-projects.ts'
import { type WorkspaceStore, withHead } from '../store/workspace-store.ts'
import { restoreContextWritable } from '../tree/context-lock.ts'
import { blobFolder, recordedFiles } from './blobs.ts'
import { stageProjections } from './commit.ts'
import { Publication, settleProject } from './publication.ts'
import { findCheckpoint } from './reads.ts'
import type { WorkspaceCheckpoint } from './record.ts'
import { stageWorkspace } from './stage-workspace.ts'

/**
 * Makes an earlier checkpoint the project's working state and head again; no new checkpoint is written. Also brings
 * back a project whose manifest is damaged.
 */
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
  const checkpoint = findCheckpoint(store, setId, n)
  if (!checkpoint) throw new Error('Workspace checkpoint not found')
  const blobs = blobFolder(store, setId)
  const { files, projections } = checkpoint
  try {
    // Nothing of the project moves before every blob that is needed was proved.
    const publication = new Publication(project)
    const set = store.readSet(setId)
    stageWorkspace(publication, workspace, blobs, files, set?.origin)
    stageProjections(publication, store.setPath(setId, 'projections'), recordedFiles(blobs, projections))
    const { setManifest } = checkpoint
    const shown = { ...setManifest, screens: withGivenNames(setManifest.screens, set?.givenNames) }
    const next = withHead(set ?? manifestFromRemains(store, setId, checkpoint), n, shown)
    if (!set) keepUnreadable(store.setPath(setId, 'set.json'))
    publication.publish(next)
    return structuredClone(checkpoint)
  } finally {
    quietly(() => settleProject(project))
  }
}
