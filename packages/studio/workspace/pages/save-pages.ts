import type { WorkspacePage } from '@shared/studio/page.ts'
import { registriesWithout } from '../canvases/removed-artboards.ts'
import { blobFolder, recordedFiles } from '../checkpoints/blobs.ts'
import { publishCheckpoint } from '../checkpoints/commit.ts'
import { settleProject } from '../checkpoints/publication.ts'
import { headCheckpointOf, readAcceptedWorkspaceProjections } from '../checkpoints/reads.ts'
import { entryAt } from '../files/durable.ts'
import { readHashed } from '../files/hashed.ts'
import { jsonText } from '../files/json.ts'
import type { WorkspaceSet } from '../store/records.ts'
import type { WorkspaceStore } from '../store/workspace-store.ts'
import { applyWorkspacePages } from './apply-pages.ts'
import { PAGES_FILE, parseWorkspacePages } from './page-manifest.ts'

/**
 * Records a new organisation of named pages at once, without rendering anything again and without taking other
 * edits of the working tree into the history.
 */
export function saveWorkspacePages(
  store: WorkspaceStore,
  setId: string,
  pages: readonly WorkspacePage[],
  removedScreenIds: readonly string[] = [],
): void {
  requireFinishedSet(store, setId)
  store.withProjectManifestLock(setId, () => savePagesUnlocked(store, setId, pages, removedScreenIds))
}

function requireFinishedSet(store: WorkspaceStore, setId: string): WorkspaceSet {
  const set = store.readSet(setId)
  if (!set || set.draft) throw new Error('Finish the current design draft before organizing pages')
  return set
}

function savePagesUnlocked(
  store: WorkspaceStore,
  setId: string,
  pages: readonly WorkspacePage[],
  removedScreenIds: readonly string[],
): void {
  settleProject(store.setPath(setId))
  const set = requireFinishedSet(store, setId)
  const manifest = jsonText({ pages })
  const parsed = parseWorkspacePages(manifest)
  const isRemoved = (id: string) => removedScreenIds.includes(id)
  const remaining = set.screens.filter(screen => !isRemoved(screen.id))
  const screens = applyWorkspacePages(remaining, parsed)

  const projectionDocuments = readAcceptedWorkspaceProjections(store, setId)
  for (const id of removedScreenIds) projectionDocuments.delete(id)

  // Artboards share their canvas page, which stays while any of them does.
  const inUse = new Set(remaining.map(screen => screen.sourcePath))
  const removedSources = new Set(
    set.screens
      .filter(screen => isRemoved(screen.id) && !inUse.has(screen.sourcePath))
      .map(screen => screen.sourcePath),
  )
  const treeChanges = new Map<string, string | null>([[PAGES_FILE, manifest]])
  for (const source of removedSources) treeChanges.set(source, null)
  const ownFiles = [...treeChanges.keys()]
  const removed = set.screens.filter(screen => isRemoved(screen.id))
  for (const [path, registry] of registriesWithout(store.workspacePath(setId), removed, removedSources))
    treeChanges.set(path, registry)
  const recorded = recordedFiles(blobFolder(store, setId), headCheckpointOf(store, set)?.files ?? {})
  for (const path of ownFiles)
    assertUnchanged(store.workspacePath(setId, path), recorded.find(file => file.path === path)?.sha256)

  const input = {
    instruction: 'Update design page organization',
    receipt: 'Updated named pages and their screens; retained existing screen renders.',
    reviewStatus: set.reviewStatus,
    screens,
    projectionDocuments,
  }
  publishCheckpoint(store, set, recorded, input, treeChanges)
}

/** What the head checkpoint doesn't hold would be lost or taken into the history. */
function assertUnchanged(file: string, acceptedHash: string | undefined): void {
  const entry = entryAt(file)
  if (entry && !entry.isFile()) throw new Error('Cannot organize a non-regular workspace file')
  if ((entry && readHashed(file).sha256) !== acceptedHash)
    throw new Error('Save or restore the current page source changes before organizing pages')
}
