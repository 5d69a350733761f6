// Every document that a checkpoint stores for its screens, made from the sources alone.
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { bundleWorkspaceEntry } from '../bundle/bundle-workspace-entry.ts'
import { canvasModeInput } from '../workspace/canvases/canvas-mode.ts'
import { projectionDocumentForCanvas } from '../workspace/projections/marked-base.ts'
import { buildPageDocument, buildPageDocuments } from './build-page-documents.ts'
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
    screens.map(async screen => keep?.(screen) ?? (await screenDocument(input, screen))),
  )
  const projectionDocuments = Object.fromEntries(
    screens.map((screen, index) => [screen.id, documents[index]!]),
  )
  const documentOf = (screen: WorkspaceScreen) => projectionDocuments[screen.id]!
  try {
    const pageDocuments = await buildPageDocuments(
      { workspaceRoot, projectId, stampSource, documentOf },
      screens,
    )
    return { projectionDocuments, pageDocuments }
  } catch {
    return { projectionDocuments }
  }
}

/** One screen, built from its source, at its place in the project. */
export async function screenDocument(
  {
    workspaceRoot,
    projectId,
    stampSource,
  }: Pick<CheckpointDocumentsInput, 'workspaceRoot' | 'projectId' | 'stampSource'>,
  screen: WorkspaceScreen,
): Promise<string> {
  const { sourcePath } = screen
  const bundle = await bundleWorkspaceEntry({
    workspaceRoot,
    sourcePath,
    stampSource,
    ...canvasModeInput(screen),
  })
  return projectionDocumentForCanvas(bundle.document, projectId, sourcePath)
}

/** One page of an imported canvas, for a checkpoint that had no room to store it. */
export async function buildCanvasPageDocument(input: {
  workspaceRoot: string
  projectId: string
  screens: WorkspaceScreen[]
  key: string
}): Promise<string | undefined> {
  const group = pageDocumentGroups(input.screens).find(page => page.key === input.key)
  return group && canvasFileOf(group)
    ? buildPageDocument({ ...input, documentOf: () => '' }, group)
    : undefined
}
