/*
 * Builds the list of pages a workspace shows from its accepted head checkpoint, and reads the
 * accepted document of a single screen. The screens come from the checkpoint's manifest; the
 * working set only supplies the current record that is passed along to each entry. Pages in the
 * checkpoint's pages.json that no listed screen belongs to follow as placeholders. Both kinds get
 * their update time from one walk over the history, which takes a function that reduces a
 * checkpoint to a comparable string. Without a head checkpoint the list is empty, whereas reading
 * a document throws.
 */
import type { WorkspacePage } from '@shared/studio/page.ts'
import type { WorkspacePageEntry } from '@shared/studio/project.ts'
import { emptyPageId, type WorkspaceScreen } from '@shared/studio/screen.ts'
import { verifyBlob } from '../checkpoints/blobs.ts'
import { headCheckpointOf, readWorkspaceCheckpointFile } from '../checkpoints/reads.ts'
import type { WorkspaceCheckpoint } from '../checkpoints/record.ts'
import { workspaceScreenColorModes } from '../screens/color-modes.ts'
import { canonicalSemanticScreens } from '../screens/sources.ts'
import type { WorkspaceSet } from '../store/records.ts'
import type { WorkspaceStore } from '../store/workspace-store.ts'
import { type HashFor, PageHistory } from './page-history.ts'
import { PAGES_FILE, parseWorkspacePages } from './page-manifest.ts'
import { screenEntry } from './screen-entry.ts'

/** When the content last changed at or before the head; one that comes back counts as changed then. */
export function pageUpdatedAt(
  checkpoints: readonly WorkspaceCheckpoint[],
  accepted: WorkspaceCheckpoint,
  hashFor: HashFor,
): string {
  // The head's own time is a fallback, for content that hashes to undefined in each checkpoint
  // walked.
  let updatedAt = accepted.at
  let previous: string | undefined
  for (const checkpoint of checkpoints) {
    // The break relies on the checkpoints being in ascending order of `n`.
    if (checkpoint.n > accepted.n) break
    const hash = hashFor(checkpoint)
    // Hashes A, A, B, A move the time at the first, third and fourth checkpoint, so the fourth
    // wins. An undefined hash never sets the time but still replaces `previous`, so content that
    // vanishes and returns unchanged is dated by its return.
    if (hash !== undefined && hash !== previous) updatedAt = checkpoint.at
    previous = hash
  }
  return updatedAt
}

/**
 * Sources outside `screens/` only have to avoid the `.design.json` ending. Those inside it must
 * also be among the ones canonicalSemanticScreens picks, which is told which sources already sit
 * on a page. The input order is kept.
 */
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

/** The accepted screens, then the named pages that have no screens yet. */
export function listWorkspacePages(store: WorkspaceStore, setId: string): WorkspacePageEntry[] {
  const set = store.requireSet(setId)
  const accepted = headCheckpointOf(store, set)
  if (!accepted) return []
  const history = new PageHistory(store, set, accepted)
  const { checkpoints } = history
  const screens = visibleScreens(accepted.setManifest.screens)
  const colorModes = workspaceScreenColorModes(screens)
  const entries = screens.map(screen => {
    // The founder may have named or moved the screen since the checkpoint.
    const current = set.screens.find(current => current.id === screen.id) ?? screen
    // The same function gives the time and the content hash, so both go by one idea of what the
    // content is.
    const hashFor = history.hashesOf(screen)
    return screenEntry(screen, colorModes.get(screen.id), current, {
      updatedAt: pageUpdatedAt(checkpoints, accepted, hashFor),
      contentHash: hashFor(accepted),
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
  // Keyed by the hash of pages.json: checkpoints that share a manifest parse it once, although
  // each empty page walks the history again.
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
    // A manifest that can't be read at the head costs only the empty pages; the screens are still
    // listed.
    return []
  }
  const size = prevailingSize(listed)
  return pages
    .filter(page => !listed.some(entry => entry.page?.id === page.id))
    .map(({ id, name, board, viewport }) => ({
      id: emptyPageId(id),
      updatedAt: pageUpdatedAt(checkpoints, accepted, checkpoint => {
        // The whole page record is compared, so a new name or board counts as a change. An older
        // manifest that fails to parse gives undefined, just like one that lacks the page.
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
  // The map keeps insertion order and the sort is stable, which settles ties: 390x844 and 1280x800
  // met twice each give 390x844 if that came first.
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
  // Checked before the projection is looked up, so an unknown screen and a known one without a
  // document fail with different messages.
  if (!checkpoint.setManifest.screens.some(screen => screen.id === screenId))
    throw new Error('Workspace screen not found')
  const projection = checkpoint.projections[screenId]
  if (!projection) throw new Error('Workspace accepted projection is missing')
  return verifyBlob(store, setId, projection).toString('utf8')
}
