// The founder's own changes to a project's pages. Each is a checkpoint, without anything rendered again.
import type { Done, Refused } from '@shared/studio/generation.ts'
import type { WorkspacePage } from '@shared/studio/page.ts'
import {
  emptyPageId,
  isEmptyPageId,
  pageIdFromEmptyPageId,
  type WorkspaceScreen,
} from '@shared/studio/screen.ts'
import { addImportedPage, deleteImportedPage } from '../../design-import/imported-pages.ts'
import { headCheckpointOf, readWorkspaceCheckpointFile } from '../../workspace/checkpoints/reads.ts'
import { isProjectBusy, whenProjectIsFree } from '../../workspace/locks/project-slot.ts'
import { PAGES_FILE, parseWorkspacePages, uniquePageId } from '../../workspace/pages/page-manifest.ts'
import { renameCanvasPage, saveWorkspacePages } from '../../workspace/pages/save-pages.ts'
import { requireProject } from '../../workspace/store/require-project.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'
import { NO_SCREEN } from '../live/live-documents.ts'
import { liveScreens } from '../live/live-screens.ts'
import { raiseSystemFailure, refused } from '../studio-workspace.ts'

const UNTITLED_PAGE = 'Untitled page'

/** The named pages of the head checkpoint; none before the first. */
export function acceptedPages(store: WorkspaceStore, projectId: string): WorkspacePage[] {
  const head = headCheckpointOf(store, requireProject(store, projectId))
  if (!head || !Object.hasOwn(head.files, PAGES_FILE)) return []
  return parseWorkspacePages(readWorkspaceCheckpointFile(store, projectId, head, PAGES_FILE).toString('utf8'))
}

/** A kept draft may list screens that aren't written or don't build; the canvas shows them all the same. */
function unbuiltScreens(store: WorkspaceStore, projectId: string): WorkspaceScreen[] {
  const { screens } = requireProject(store, projectId)
  const isBuilt = ({ id, sourcePath }: WorkspaceScreen) =>
    screens.some(one => one.id === id || one.sourcePath === sourcePath)
  try {
    return liveScreens(store, projectId).filter(screen => !isBuilt(screen))
  } catch {
    return []
  }
}

/** Older copies of a hand-off noted no page on their screens: there the list of pages tells. */
const pageIdOf = (screen: WorkspaceScreen, pages: readonly WorkspacePage[]): string | undefined =>
  screen.page?.id ?? pages.find(page => page.screens.includes(screen.sourcePath))?.id

/** The named page behind an entry of the canvas list, with its screens: an empty page, or the page of a screen. */
function namedPageOf(store: WorkspaceStore, projectId: string, entryId: string) {
  const screens = [...requireProject(store, projectId).screens, ...unbuiltScreens(store, projectId)]
  const pages = acceptedPages(store, projectId)
  const screen = screens.find(({ id }) => id === entryId)
  const id = isEmptyPageId(entryId) ? pageIdFromEmptyPageId(entryId) : screen && pageIdOf(screen, pages)
  if (id === undefined) return undefined
  const canvas = screen?.artboard && screen.sourcePath
  return { id, canvas, screens: screens.filter(screen => pageIdOf(screen, pages) === id) }
}

export function createPageOrganisation(store: WorkspaceStore) {
  /** Their checkpoint takes in the whole tree: no turn may be writing there. */
  function alone<T>(projectId: string, change: () => Promise<T>): Promise<T> {
    const tree = store.workspacePath(projectId)
    if (isProjectBusy(tree)) throw new Error('Finish the current design draft before organizing pages')
    return whenProjectIsFree(tree, change)
  }

  const save = (projectId: string, pages: WorkspacePage[], removed: WorkspaceScreen[] = []) =>
    saveWorkspacePages(
      store,
      projectId,
      pages,
      removed.map(screen => screen.id),
      unbuiltScreens(store, projectId),
    )

  return {
    async addPage(projectId: string, name: string): Promise<{ ok: true; pageId: string } | Refused> {
      try {
        if (requireProject(store, projectId).origin === 'import') {
          const { screenId } = await alone(projectId, () => addImportedPage(store, projectId, name))
          return { ok: true, pageId: screenId }
        }
        const pages = acceptedPages(store, projectId)
        const title = name.trim() || UNTITLED_PAGE
        const id = uniquePageId(
          name,
          pages.map(page => page.id),
        )
        save(projectId, [...pages, { id, name: title, screens: [] }])
        return { ok: true, pageId: emptyPageId(id) }
      } catch (error) {
        return refused(error)
      }
    },

    /** A named page goes with all its screens. */
    async deletePage(projectId: string, entryId: string): Promise<Done> {
      try {
        const named = namedPageOf(store, projectId, entryId)
        if (!named) {
          if (requireProject(store, projectId).origin !== 'import') throw new Error(NO_SCREEN)
          await alone(projectId, () => deleteImportedPage(store, projectId, entryId))
          return { ok: true }
        }
        const pages = acceptedPages(store, projectId).filter(page => page.id !== named.id)
        save(projectId, pages, named.screens)
        return { ok: true }
      } catch (error) {
        return refused(error)
      }
    },

    renamePage(projectId: string, entryId: string, name: string): boolean {
      try {
        const named = namedPageOf(store, projectId, entryId)
        const unbuilt = unbuiltScreens(store, projectId).find(({ id }) => id === entryId)
        if (named?.canvas) renameCanvasPage(store, projectId, named.canvas, name)
        else if (named) {
          const pages = acceptedPages(store, projectId)
          const renamed = pages.map(page => (page.id === named.id ? { ...page, name } : page))
          save(projectId, renamed)
        } else if (unbuilt) {
          // No record of the screen could bear the name, so a page of its own does.
          const pages = acceptedPages(store, projectId)
          const id = uniquePageId(
            name,
            pages.map(page => page.id),
          )
          save(projectId, [...pages, { id, name, screens: [unbuilt.sourcePath] }])
        } else store.patchScreenMetadata(projectId, entryId, { name })
        return true
      } catch (error) {
        raiseSystemFailure(error)
        return false
      }
    },
  }
}
