// Every document that a checkpoint stores for its screens, made from the sources alone.
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { bundleWorkspaceEntry } from '../bundle/bundle-workspace-entry.ts'
import { canvasModeInput } from '../workspace/canvases/canvas-mode.ts'
import { projectionDocumentForCanvas } from '../workspace/projections/marked-base.ts'
import { buildPageDocuments, rebased } from './build-page-documents.ts'
import { PAGE_ENTRY } from './bundle-page-entry.ts'
import { canvasFileOf, pageDocumentGroups } from './page-groups.ts'

export interface CheckpointDocumentsInput {
  workspaceRoot: string
  projectId: string
  screens: WorkspaceScreen[]
  /** The screen's accepted document, when it still holds. */
  keep?: (screen: WorkspaceScreen) => string | undefined
  stampSource?: boolean
}

export interface CheckpointDocuments {
  /** By screen id. */
  projectionDocuments: Record<string, string>
  /** By page key; absent when the page documents could not be built, and the canvas shows single frames. */
  pageDocuments?: Record<string, string>
}

export async function checkpointDocumentsForScreens(
  input: CheckpointDocumentsInput,
): Promise<CheckpointDocuments> {
  const { workspaceRoot, projectId, screens, keep, stampSource } = input
  const documents = await Promise.all(
    screens.map(async screen => {
      const kept = keep?.(screen)
      if (kept !== undefined) return kept
      const { sourcePath } = screen
      const bundle = await bundleWorkspaceEntry({
        workspaceRoot,
        sourcePath,
        stampSource,
        ...canvasModeInput(screen),
      })
      return projectionDocumentForCanvas(bundle.document, projectId, sourcePath)
    }),
  )
  const items = screens.map((screen, index) => ({ screen, preview: { document: documents[index]! } }))
  const projectionDocuments = Object.fromEntries(items.map(item => [item.screen.id, item.preview.document]))
  try {
    const pages = await buildPageDocuments({ workspaceRoot, projectId, stampSource, items })
    const pageDocuments = Object.fromEntries(
      Object.entries(pages).flatMap(([key, document]) => {
        const page = rebased(document, projectId, PAGE_ENTRY)
        return page === undefined ? [] : [[key, page]]
      }),
    )
    return { projectionDocuments, pageDocuments }
  } catch {
    return { projectionDocuments }
  }
}

/** One page of an imported canvas, for a checkpoint that had no room to store it. */
export async function buildCanvasPageDocument(input: {
  workspaceRoot: string
  projectId: string
  screens: WorkspaceScreen[]
  key: string
}): Promise<string | undefined> {
  const { workspaceRoot, projectId, screens, key } = input
  const group = pageDocumentGroups(screens).find(page => page.key === key)
  if (!group || !canvasFileOf(group)) return undefined
  const items = group.screens.map(screen => ({ screen, preview: { document: '' } }))
  const pages = await buildPageDocuments({ workspaceRoot, projectId, items })
  const document = pages[key]
  return document === undefined ? undefined : rebased(document, projectId, PAGE_ENTRY)
}
