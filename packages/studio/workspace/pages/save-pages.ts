/*
 * Publishes a change in how pages are organised as a new checkpoint: a new list of named pages,
 * with or without removed screens, or a new name for a canvas page. Each of the two entry points
 * only makes a plan of screens, files and registries. `reorganise` runs the plan under the
 * project's manifest lock, compares the design files it touches with the head, and publishes it
 * with the render documents already accepted. In the file changes, null stands for a file to
 * remove.
 */
import type { WorkspacePage } from '@shared/studio/page.ts'
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { readCanvasRegistryEntry, registryPlace } from '../canvases/registry.ts'
import { registriesWithout } from '../canvases/removed-artboards.ts'
import { blobFolder, recordedFiles } from '../checkpoints/blobs.ts'
import { publishCheckpoint, type TreeChanges } from '../checkpoints/commit.ts'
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
 * edits of the working tree into the history. `unbuilt` screens keep their place on a page, though no checkpoint
 * shows them yet.
 */
export function saveWorkspacePages(
  store: WorkspaceStore,
  setId: string,
  pages: readonly WorkspacePage[],
  removedScreenIds: readonly string[] = [],
  unbuilt: readonly WorkspaceScreen[] = [],
): void {
  reorganise(store, setId, set => {
    const manifest = jsonText({ pages })
    const isRemoved = ({ id }: WorkspaceScreen) => removedScreenIds.includes(id)
    // Unbuilt screens take part so that a page can list their sources without being refused for a
    // missing screen. They are filtered out again below, as they have no document to record.
    const all = [...set.screens, ...unbuilt]
    const remaining = all.filter(screen => !isRemoved(screen))
    // The text to be saved is parsed again, so a faulty list throws before anything is published.
    const screens = applyWorkspacePages(remaining, parseWorkspacePages(manifest)).filter(
      ({ id }) => !unbuilt.some(screen => screen.id === id),
    )

    // Artboards share their canvas page, which stays while any of them does.
    const inUse = new Set(remaining.map(screen => screen.sourcePath))
    const removed = all.filter(isRemoved)
    // Removing artboard X while Y still comes from Canvas.html leaves this set empty; removing Y
    // too puts the canvas in it.
    const removedSources = new Set(removed.map(screen => screen.sourcePath).filter(path => !inUse.has(path)))
    const files = new Map<string, string | null>([[PAGES_FILE, manifest]])
    for (const source of removedSources) files.set(source, null)
    return {
      screens,
      files,
      registries: registriesWithout(store.workspacePath(setId), removed, removedSources),
    }
  })
}

/** The page of an imported canvas is in no list of pages: its registry keeps the name. */
export function renameCanvasPage(store: WorkspaceStore, setId: string, fileName: string, name: string): void {
  if (!name.trim()) throw new Error('A page needs a name')
  reorganise(store, setId, set => {
    const root = store.workspacePath(setId)
    const registry = readCanvasRegistryEntry(root, fileName)?.registry
    if (!registry) throw new Error('Page not found')
    // Screens carry a copy of their page's name, so it has to change together with the registry.
    const screens = set.screens.map(screen =>
      screen.page && screen.sourcePath === fileName ? { ...screen, page: { ...screen.page, name } } : screen,
    )
    const registries = new Map([[registryPlace(root, fileName), jsonText({ ...registry, name })]])
    return { screens, files: new Map(), registries }
  })
}

interface Organisation {
  screens: WorkspaceScreen[]
  /** The design's own files, which have to be as they were accepted. */
  files: TreeChanges
  /**
   * Published along with the files, but not compared with the head checkpoint.
   */
  registries: TreeChanges
}

function requireFinishedSet(store: WorkspaceStore, setId: string): WorkspaceSet {
  const set = store.readSet(setId)
  if (!set || set.draft) throw new Error('Finish the current design draft before organizing pages')
  return set
}

function reorganise(store: WorkspaceStore, setId: string, plan: (set: WorkspaceSet) => Organisation): void {
  requireFinishedSet(store, setId)
  store.withProjectManifestLock(setId, () => {
    settleProject(store.setPath(setId))
    // Read again under the lock, since the set may have changed after the first check. The plan
    // has to work from this one.
    const set = requireFinishedSet(store, setId)
    const { screens, files, registries } = plan(set)

    const projectionDocuments = readAcceptedWorkspaceProjections(store, setId)
    const kept = new Set(screens.map(screen => screen.id))
    // A removed screen's document is dropped, or the checkpoint would hold a render for a screen
    // it doesn't list.
    for (const { id } of set.screens) if (!kept.has(id)) projectionDocuments.delete(id)

    // Publishing starts from the files the head recorded and not from the tree, which keeps other
    // edits out. Before the first checkpoint there are none.
    const recorded = recordedFiles(blobFolder(store, setId), headCheckpointOf(store, set)?.files ?? {})
    // Only paths the plan writes or removes are compared, so edits elsewhere don't block it.
    for (const path of files.keys())
      assertUnchanged(store.workspacePath(setId, path), recorded.find(file => file.path === path)?.sha256)

    const input = {
      instruction: 'Update design page organization',
      receipt: 'Updated named pages and their screens; retained existing screen renders.',
      reviewStatus: set.reviewStatus,
      screens,
      projectionDocuments,
    }
    publishCheckpoint(store, set, recorded, input, new Map([...files, ...registries]))
  })
}

/** What the head checkpoint doesn't hold would be lost or taken into the history. */
function assertUnchanged(file: string, acceptedHash: string | undefined): void {
  const entry = entryAt(file)
  if (entry && !entry.isFile()) throw new Error('Cannot organize a non-regular workspace file')
  // A file that neither exists nor was accepted gives undefined on both sides and passes, as with
  // the first pages.json. A file the head doesn't hold, or one deleted since, is refused.
  if ((entry && readHashed(file).sha256) !== acceptedHash)
    throw new Error('Save or restore the current page source changes before organizing pages')
}
