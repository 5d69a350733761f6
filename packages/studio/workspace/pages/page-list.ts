import type { WorkspacePage } from '@shared/studio/page.ts'
import type { PageVersion, WorkspacePageEntry } from '@shared/studio/project.ts'
import { emptyPageId, type WorkspaceScreen } from '@shared/studio/screen.ts'
import { verifyBlob } from '../checkpoints/blobs.ts'
import {
  checkpointHistory,
  headCheckpointOf,
  readWorkspaceCheckpointFile,
  type UnreadableCheckpoint,
} from '../checkpoints/reads.ts'
import type { WorkspaceCheckpoint } from '../checkpoints/record.ts'
import { sha256 } from '../files/hashed.ts'
import { workspaceScreenColorModes } from '../screens/color-modes.ts'
import { canonicalSemanticScreens } from '../screens/sources.ts'
import type { WorkspaceSet } from '../store/records.ts'
import type { WorkspaceStore } from '../store/workspace-store.ts'
import { PAGES_FILE, parseWorkspacePages } from './page-manifest.ts'
import { ScreenContents } from './screen-content.ts'
import { screenEntry } from './screen-entry.ts'

type HashFor = (checkpoint: WorkspaceCheckpoint) => string | undefined

// Every snapshot of a project asks for its whole history, whose records never change.
const pageHashes = new WeakMap<WorkspaceCheckpoint, Map<string, string | undefined>>()

/** Shared by the members of a named page, so that a page has one history however many screens it holds. */
function namedPageHash(
  contents: ScreenContents,
  checkpoint: WorkspaceCheckpoint,
  pageId: string,
): string | undefined {
  const known = pageHashes.get(checkpoint) ?? new Map<string, string | undefined>()
  pageHashes.set(checkpoint, known)
  if (!known.has(pageId)) known.set(pageId, hashPage(contents, checkpoint, pageId))
  return known.get(pageId)
}

function hashPage(
  contents: ScreenContents,
  checkpoint: WorkspaceCheckpoint,
  pageId: string,
): string | undefined {
  const members = checkpoint.setManifest.screens.filter(screen => screen.page?.id === pageId)
  if (!members.length) return undefined
  return sha256(
    JSON.stringify(
      members.map(({ id, sourcePath, width, height, page, device }) => ({
        id,
        width,
        height,
        page,
        device,
        projection: contents.hashOf(checkpoint, { id, sourcePath }),
      })),
    ),
  )
}

/** When the content last changed at or before the head; one that comes back counts as changed then. */
export function pageUpdatedAt(
  checkpoints: readonly WorkspaceCheckpoint[],
  accepted: WorkspaceCheckpoint,
  hashFor: HashFor,
): string {
  let updatedAt = accepted.at
  let previous: string | undefined
  for (const checkpoint of checkpoints) {
    if (checkpoint.n > accepted.n) break
    const hash = hashFor(checkpoint)
    if (hash !== undefined && hash !== previous) updatedAt = checkpoint.at
    previous = hash
  }
  return updatedAt
}

/**
 * Each distinct content once, under the words that brought it: a screen's at its first checkpoint, a named page's at
 * its latest, whose other pages are the newest.
 */
function versionsOf(
  checkpoints: readonly WorkspaceCheckpoint[],
  accepted: WorkspaceCheckpoint,
  hashFor: HashFor,
  keep: 'first' | 'latest',
): PageVersion[] {
  const active = hashFor(accepted)
  const versions = new Map<string, PageVersion>()
  for (const checkpoint of checkpoints) {
    const contentHash = hashFor(checkpoint)
    if (contentHash === undefined || (keep === 'first' && versions.has(contentHash))) continue
    const { n } = checkpoint
    const { at, instruction, receipt } = versions.get(contentHash) ?? checkpoint
    versions.delete(contentHash)
    versions.set(contentHash, { n, at, instruction, receipt, contentHash, active: contentHash === active })
  }
  return [...versions.values()]
}

/** Nobody knows what a damaged record showed, so every history has it. */
const withUnreadable = (
  versions: readonly PageVersion[],
  unreadable: readonly UnreadableCheckpoint[],
): PageVersion[] =>
  [
    ...versions,
    ...unreadable.map(({ n, at }) => ({
      n,
      at,
      instruction: '',
      receipt: '',
      contentHash: `unreadable-${n}`,
      active: false,
      unreadable: true as const,
    })),
  ].sort((a, b) => a.n - b.n)

function visibleScreens(screens: readonly WorkspaceScreen[]): WorkspaceScreen[] {
  const isSeparated = (screen: WorkspaceScreen) => screen.sourcePath.startsWith('screens/')
  const shown = new Set(
    canonicalSemanticScreens(
      screens.filter(isSeparated).map(screen => screen.sourcePath),
      new Set(screens.filter(screen => screen.page).map(screen => screen.sourcePath)),
    ),
  )
  return screens.filter(
    screen =>
      !screen.sourcePath.endsWith('.design.json') && (!isSeparated(screen) || shown.has(screen.sourcePath)),
  )
}

/** The accepted screens with their histories, then the named pages that have no screens yet. */
export function listWorkspacePages(store: WorkspaceStore, setId: string): WorkspacePageEntry[] {
  const set = store.requireSet(setId)
  const accepted = headCheckpointOf(store, set)
  if (!accepted) return []
  const { checkpoints, unreadable } = checkpointHistory(store, setId)
  const screens = visibleScreens(accepted.setManifest.screens)
  const colorModes = workspaceScreenColorModes(screens)
  const contents = new ScreenContents(store, setId)
  const entries = screens.map(screen => {
    const { page } = screen
    const hashFor: HashFor = checkpoint =>
      page ? namedPageHash(contents, checkpoint, page.id) : contents.hashOf(checkpoint, screen)
    const versions = versionsOf(checkpoints, accepted, hashFor, page ? 'latest' : 'first')
    // The founder may have named or moved the screen since the checkpoint.
    const current = set.screens.find(current => current.id === screen.id) ?? screen
    return screenEntry(screen, colorModes.get(screen.id), current, {
      updatedAt: pageUpdatedAt(checkpoints, accepted, hashFor),
      versions: withUnreadable(versions, unreadable),
    })
  })
  return [...entries, ...emptyPageEntries(store, setId, checkpoints, accepted, entries)]
}

function emptyPageEntries(
  store: WorkspaceStore,
  setId: string,
  checkpoints: readonly WorkspaceCheckpoint[],
  accepted: WorkspaceCheckpoint,
  listed: readonly WorkspacePageEntry[],
): WorkspacePageEntry[] {
  const parsed = new Map<string, WorkspacePage[]>()
  const pagesOf = (checkpoint: WorkspaceCheckpoint): WorkspacePage[] => {
    const hash = checkpoint.files[PAGES_FILE]?.sha256
    if (!hash) return []
    const pages =
      parsed.get(hash) ??
      parseWorkspacePages(readWorkspaceCheckpointFile(store, setId, checkpoint, PAGES_FILE).toString('utf8'))
    parsed.set(hash, pages)
    return pages
  }
  let pages: WorkspacePage[]
  try {
    pages = pagesOf(accepted)
  } catch {
    return []
  }
  const size = prevailingSize(listed)
  return pages
    .filter(page => !listed.some(entry => entry.page?.id === page.id))
    .map(({ id, name, board, viewport }) => ({
      id: emptyPageId(id),
      updatedAt: pageUpdatedAt(checkpoints, accepted, checkpoint => {
        try {
          return JSON.stringify(pagesOf(checkpoint).find(page => page.id === id))
        } catch {
          return undefined
        }
      }),
      page: { id, name, ...(board && { board }) },
      name,
      width: viewport?.width ?? size.width,
      height: viewport?.height ?? size.height,
      x: 0,
      y: 0,
      versions: [],
      projectionKind: 'empty-page',
    }))
}

/** The most frequent size; a tie goes to the size met first. */
function prevailingSize(entries: readonly WorkspacePageEntry[]): { width: number; height: number } {
  const counts = new Map<string, { width: number; height: number; count: number }>()
  for (const { width, height } of entries) {
    const size = counts.get(`${width}x${height}`) ?? { width, height, count: 0 }
    size.count++
    counts.set(`${width}x${height}`, size)
  }
  const [most] = [...counts.values()].sort((a, b) => b.count - a.count)
  return most ?? { width: 390, height: 844 }
}

export function acceptedCheckpoint(
  store: WorkspaceStore,
  setId: string,
): { set: WorkspaceSet; checkpoint: WorkspaceCheckpoint } {
  const set = store.requireSet(setId)
  const checkpoint = headCheckpointOf(store, set)
  if (!checkpoint) throw new Error('Workspace has no accepted projection')
  return { set, checkpoint }
}

/** The accepted document of one screen. */
export function readWorkspaceProjection(store: WorkspaceStore, setId: string, screenId: string): string {
  const { checkpoint } = acceptedCheckpoint(store, setId)
  if (!checkpoint.setManifest.screens.some(screen => screen.id === screenId))
    throw new Error('Workspace screen not found')
  const projection = checkpoint.projections[screenId]
  if (!projection) throw new Error('Workspace accepted projection is missing')
  return verifyBlob(store, setId, projection).toString('utf8')
}
