// Every document that a checkpoint stores for its screens, made from the sources alone.
import type { WorkspaceScreen } from '@shared/studio/screen.ts'
import { bundleWorkspaceEntry, type WorkspaceBundle } from '../bundle/bundle-workspace-entry.ts'
import { asLiveError } from '../bundle/live-build-error.ts'
import { failedScreenDocument } from '../bundle/preview-head.ts'
import { redactedFailure } from '../redaction/redact.ts'
import { canvasModeInput } from '../workspace/canvases/canvas-mode.ts'
import { derived } from '../workspace/files/derived.ts'
import { projectionDocumentForCanvas, protocolDirectory } from '../workspace/projections/marked-base.ts'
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
  /** By screen id. One that can't be built has a document that says so. */
  projectionDocuments: Record<string, string>
  /** By page key; one that can't be built is absent, and the canvas shows single frames. */
  pageDocuments?: Record<string, string>
  /** Why screens can't be built; absent when all can. */
  failures?: ReadonlyMap<WorkspaceScreen, Error>
}

export async function checkpointDocumentsForScreens(
  input: CheckpointDocumentsInput,
): Promise<CheckpointDocuments> {
  const { workspaceRoot, projectId, screens, keep, stampSource } = input
  const failures = new Map<WorkspaceScreen, Error>()
  const documents = await Promise.all(
    screens.map(async screen => {
      try {
        return keep?.(screen) ?? (await screenDocument(input, screen))
      } catch (error) {
        const failure = asLiveError(error, screen.sourcePath)
        failures.set(screen, failure)
        const reason = redactedFailure(failure, { workspaceRoot })
        return failedScreenDocument(reason, protocolDirectory(projectId, screen.sourcePath))
      }
    }),
  )
  const projectionDocuments = Object.fromEntries(
    screens.map((screen, index) => [screen.id, documents[index]!]),
  )
  const documentOf = (screen: WorkspaceScreen) => projectionDocuments[screen.id]!
  const pages = { workspaceRoot, projectId, stampSource, documentOf }
  const pageDocuments = await buildPageDocuments(pages, screens)
  return {
    projectionDocuments,
    ...(Object.keys(pageDocuments).length > 0 && { pageDocuments }),
    ...(failures.size > 0 && { failures }),
  }
}

const projectionOf = derived<WorkspaceBundle, string>()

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
  return projectionOf(bundle, projectId, () =>
    projectionDocumentForCanvas(bundle.document, projectId, sourcePath),
  )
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
