// The documents that the canvas shows: of the working tree where it has them, else of the accepted checkpoint.
import { screenPresentation } from '@shared/studio/screen.ts'
import { withOwnWindow } from '../../canvas-documents/own-window.ts'
import { buildWorkspaceCanvasDocument } from '../../canvas-documents/secure-document.ts'
import { presentDeviceDocument } from '../../chrome/device-document.ts'
import { insertFirstInHead } from '../../html/tags.ts'
import { buildCanvasPageDocument } from '../../page-document/checkpoint-documents.ts'
import type { ThemeRuntime } from '../../theme/runtime.ts'
import { readAcceptedWorkspacePageDocument } from '../../workspace/checkpoints/reads.ts'
import { sha256 } from '../../workspace/files/hashed.ts'
import { readWorkspaceProjection } from '../../workspace/pages/page-list.ts'
import { screenWindow } from '../../workspace/screens/screen-window.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'
import { snapshotWorkspace } from '../../workspace/tree/snapshot.ts'
import { createLiveDocuments, isBeingWritten, NO_PAGE_DOCUMENT, NO_SCREEN } from '../live/live-documents.ts'
import { shownScreen } from '../live/live-screens.ts'

const isPageKey = (id: string) => id.startsWith('board:')

/**
 * A document that the tree doesn't hold is looked for elsewhere; one that it can't build is the founder's news, once the
 * designer is done.
 */
async function unlessAbsent(document: Promise<string>, isWriting: boolean): Promise<string | undefined> {
  try {
    return await document
  } catch (error) {
    if (isWriting) return undefined
    if (error instanceof Error && [NO_PAGE_DOCUMENT, NO_SCREEN].includes(error.message)) return undefined
    throw error
  }
}

/** What a document holds itself; a generated screen is built with its code and styles, an imported page isn't. */
const HELD = { import: /\.(?:html?|md)$/i, generated: /\.(?:html?|md|json|css|[cm]?[jt]sx?)$/i }

/** A document only names what it loads: without this it would stay the same text, and not be shown anew. */
function loadedMark(tree: string, isImport: boolean): string {
  const held = isImport ? HELD.import : HELD.generated
  const loaded = [...snapshotWorkspace(tree, 'editable')].filter(([path]) => !held.test(path))
  return `<meta name="quorvane-loaded" content="${sha256(JSON.stringify(loaded))}">`
}

export function createPageReader(
  store: WorkspaceStore,
  themeFor: (projectId: string) => ThemeRuntime | null,
): (projectId: string, pageId: string) => Promise<string> {
  const live = createLiveDocuments(store)
  const rebuilt = new Map<string, { head: number; document: Promise<string | undefined> }>()

  /** A canvas page for which the checkpoint had no room. */
  function rebuiltCanvasPage(projectId: string, key: string): Promise<string | undefined> | undefined {
    const set = store.readSet(projectId)
    if (!set?.headCheckpoint) return undefined
    const place = `${projectId}\0${key}`
    const known = rebuilt.get(place)
    if (known?.head === set.headCheckpoint) return known.document
    const input = { workspaceRoot: store.workspacePath(projectId), projectId, screens: set.screens, key }
    const document = buildCanvasPageDocument(input).catch(() => undefined)
    rebuilt.set(place, { head: set.headCheckpoint, document })
    return document
  }

  async function readPageDocument(projectId: string, key: string): Promise<string> {
    const document =
      (await unlessAbsent(live.page(projectId, key), isBeingWritten(store, projectId))) ??
      readAcceptedWorkspacePageDocument(store, projectId, key) ??
      (await rebuiltCanvasPage(projectId, key))
    if (document === undefined) throw new Error(NO_PAGE_DOCUMENT)
    return document
  }

  async function readScreen(projectId: string, screenId: string): Promise<string> {
    const screen = shownScreen(store, projectId, screenId)
    if (!screen) throw new Error(NO_SCREEN)
    const document =
      (await unlessAbsent(live.screen(projectId, screenId), isBeingWritten(store, projectId))) ??
      readWorkspaceProjection(store, projectId, screenId)
    return presentDeviceDocument(
      withOwnWindow(document, screenWindow(screen).height, screen.height),
      screenPresentation(screen),
      screen,
      screen.page?.name ?? screen.name,
    )
  }

  return async (projectId, pageId) => {
    const read = isPageKey(pageId) ? readPageDocument : readScreen
    const document = buildWorkspaceCanvasDocument(
      await read(projectId, pageId),
      themeFor(projectId),
      projectId,
    )
    const isImport = store.readSet(projectId)?.origin === 'import'
    return insertFirstInHead(document, loadedMark(store.workspacePath(projectId), isImport))
  }
}
