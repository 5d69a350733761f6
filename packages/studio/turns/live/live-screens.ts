// The canvas shows what lies in a project's working tree now; history, restore and hand-offs read checkpoints.
import type { WorkspacePageEntry } from '@shared/studio/project.ts'
import { isEmptyPageId, pageIdFromEmptyPageId, type WorkspaceScreen } from '@shared/studio/screen.ts'
import { LiveBuildError } from '../../bundle/live-build-error.ts'
import { prepareWorkspaceCheckpoints } from '../../workspace/checkpoints/reads.ts'
import { listWorkspacePages } from '../../workspace/pages/page-list.ts'
import { PAGES_FILE, readWorkspacePages } from '../../workspace/pages/page-manifest.ts'
import { screenEntry } from '../../workspace/pages/screen-entry.ts'
import { workspaceScreenColorModes } from '../../workspace/screens/color-modes.ts'
import {
  discoverImportedScreens,
  discoverWorkspaceScreens,
  unwrittenScreens,
} from '../../workspace/screens/discover.ts'
import { requireProject } from '../../workspace/store/require-project.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'
import { usualMedium } from './usual-medium.ts'

export function liveScreens(store: WorkspaceStore, projectId: string): WorkspaceScreen[] {
  const project = requireProject(store, projectId)
  const { origin, screens } = project
  const root = store.workspacePath(projectId)
  const accepted = new Map(screens.map(screen => [screen.id, screen]))
  const medium = usualMedium(store, project)
  let found: WorkspaceScreen[]
  try {
    found =
      origin === 'import'
        ? discoverImportedScreens(root, screens, medium, { withUnwritten: true })
        : discoverWorkspaceScreens(root, medium, screens, { withUnwritten: true })
  } catch (error) {
    throw new LiveBuildError(PAGES_FILE, undefined, error instanceof Error ? error.message : String(error))
  }
  return found.map(screen => {
    // As tall as its last render was.
    const known = accepted.get(screen.id)
    return known?.width === screen.width ? { ...screen, height: known.height } : screen
  })
}

/** The screen behind one entry of the canvas list, under the name that the founder may have given it. */
export function shownScreen(
  store: WorkspaceStore,
  projectId: string,
  screenId: string,
): WorkspaceScreen | undefined {
  const accepted = requireProject(store, projectId).screens.find(({ id }) => id === screenId)
  let live: WorkspaceScreen | undefined
  try {
    live = liveScreens(store, projectId).find(({ id }) => id === screenId)
  } catch {
    return accepted
  }
  return live ? { ...live, name: accepted?.name ?? live.name } : accepted && retained(accepted)
}

/** A generated screen goes with its file; an imported one stays on the canvas. */
const retained = (screen: WorkspaceScreen) => (screen.sourcePath.startsWith('screens/') ? undefined : screen)

/** The canvas list. What the working tree can't tell comes from the accepted checkpoint. */
export async function livePages(store: WorkspaceStore, projectId: string): Promise<WorkspacePageEntry[]> {
  await prepareWorkspaceCheckpoints(store, projectId)
  const accepted = listWorkspacePages(store, projectId)
  try {
    const screens = liveScreens(store, projectId)
    const live = liveEntries(store.workspacePath(projectId), screens, accepted)
    return [...live, ...retainedEntries(store, projectId, accepted, live)]
  } catch {
    return accepted
  }
}

function liveEntries(
  workspaceRoot: string,
  screens: readonly WorkspaceScreen[],
  accepted: readonly WorkspacePageEntry[],
): WorkspacePageEntry[] {
  const colorModes = workspaceScreenColorModes(screens)
  const known = new Map(accepted.map(entry => [entry.id, entry]))
  const sources = screens.map(screen => screen.sourcePath)
  const unwritten = new Set(unwrittenScreens(workspaceRoot, sources))
  return screens
    .filter(({ sourcePath }) => !sourcePath.endsWith('.design.json'))
    .map(screen => {
      const before = known.get(screen.id)
      // The founder's name and place for a screen outlive the author's edits.
      const entry = screenEntry(screen, colorModes.get(screen.id), before ?? screen, before)
      return unwritten.has(screen.sourcePath) ? { ...entry, unwritten: true } : entry
    })
}

/** Accepted entries that stand for something the working tree still has, though it shows no screen for it. */
function retainedEntries(
  store: WorkspaceStore,
  projectId: string,
  accepted: readonly WorkspacePageEntry[],
  live: readonly WorkspacePageEntry[],
): WorkspacePageEntry[] {
  const listedPages = new Set(readWorkspacePages(store.workspacePath(projectId)).map(page => page.id))
  const shownPages = new Set(live.map(entry => entry.page?.id))
  const shown = new Set(live.map(entry => entry.id))
  const { screens } = requireProject(store, projectId)
  return accepted.filter(({ id }) => {
    if (isEmptyPageId(id)) {
      const pageId = pageIdFromEmptyPageId(id)
      return listedPages.has(pageId) && !shownPages.has(pageId)
    }
    return (
      !shown.has(id) && screens.some(screen => screen.id === id && !screen.sourcePath.startsWith('screens/'))
    )
  })
}
