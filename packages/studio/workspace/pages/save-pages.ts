import { readFileSync } from 'node:fs'
import type { WorkspacePage } from '@shared/studio/page.ts'
import { commitWorkspaceUnlocked } from '../checkpoints/commit.ts'
import { readAcceptedWorkspaceFiles, readAcceptedWorkspaceProjections } from '../checkpoints/reads.ts'
import { entryAt } from '../files/durable.ts'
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
  const set = requireFinishedSet(store, setId)
  const manifest = jsonText({ pages })
  const parsed = parseWorkspacePages(manifest)
  const isRemoved = (id: string) => removedScreenIds.includes(id)
  const remaining = set.screens.filter(screen => !isRemoved(screen.id))
  const screens = applyWorkspacePages(remaining, parsed)

  const hasHead = set.headCheckpoint !== null
  const sourceDocuments = hasHead ? readAcceptedWorkspaceFiles(store, setId) : new Map<string, Buffer>()
  const projectionDocuments = readAcceptedWorkspaceProjections(store, setId)
  for (const id of removedScreenIds) projectionDocuments.delete(id)

  // Artboards share their canvas page, which stays while any of them does.
  const inUse = new Set(remaining.map(screen => screen.sourcePath))
  const removedSources = new Set(
    set.screens
      .filter(screen => isRemoved(screen.id) && !inUse.has(screen.sourcePath))
      .map(screen => screen.sourcePath),
  )
  for (const path of [PAGES_FILE, ...removedSources])
    assertUnchanged(store.workspacePath(setId, path), sourceDocuments.get(path))
  sourceDocuments.set(PAGES_FILE, Buffer.from(manifest))
  for (const source of removedSources) sourceDocuments.delete(source)

  commitWorkspaceUnlocked(store, setId, {
    instruction: 'Update design page organization',
    receipt: 'Updated named pages and their screens; retained existing screen renders.',
    reviewStatus: set.reviewStatus,
    screens,
    projectionDocuments,
    sourceDocuments,
    treeChanges: new Map([
      [PAGES_FILE, manifest],
      ...Array.from(removedSources, source => [source, null] as const),
    ]),
  })
}

/** What the head checkpoint doesn't hold would be lost or taken into the history. */
function assertUnchanged(file: string, accepted: Buffer | undefined): void {
  const entry = entryAt(file)
  if (entry && !entry.isFile()) throw new Error('Cannot organize a non-regular workspace file')
  const contents = entry && readFileSync(file)
  if (contents && accepted ? !contents.equals(accepted) : contents !== accepted)
    throw new Error('Save or restore the current page source changes before organizing pages')
}
