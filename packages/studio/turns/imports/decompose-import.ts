// Imported canvas pages are read in the background: each becomes the screens of its artboards.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import type { DecomposeResult } from '@shared/studio/generation.ts'
import { MEDIA } from '@shared/studio/media.ts'
import { prepareCanvasPage } from '../../design-import/canvas-page.ts'
import { checkpointDocumentsForScreens } from '../../page-document/checkpoint-documents.ts'
import type { ExecutePreview } from '../../preview/preview.ts'
import { redactedFailure } from '../../redaction/redact.ts'
import { HARNESS_SCRIPT_PATH } from '../../workspace/canvases/canvas-mode.ts'
import { readCanvasState } from '../../workspace/canvases/canvas-state.ts'
import { isClaudeHarnessFile } from '../../workspace/canvases/imported-scripts.ts'
import { pendingCanvases } from '../../workspace/canvases/pending.ts'
import { probeCanvas, registryHasArtboards } from '../../workspace/canvases/registry.ts'
import { commitWorkspace } from '../../workspace/checkpoints/commit.ts'
import { readAcceptedWorkspaceProjections } from '../../workspace/checkpoints/reads.ts'
import { isProjectBusy } from '../../workspace/locks/project-slot.ts'
import { discoverImportedScreens } from '../../workspace/screens/discover.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'
import { canvasProbe } from './probe-canvas-page.ts'

const refuse = (error: string, warnings: string[] = []): DecomposeResult => ({
  ok: false,
  canvases: 0,
  warnings,
  error,
})

export async function decomposeImport(
  store: WorkspaceStore,
  projectId: string,
  harness: () => string,
  execute: ExecutePreview,
): Promise<DecomposeResult> {
  const set = store.readSet(projectId)
  if (!set) return refuse('Project not found.')
  const workspaceRoot = store.workspacePath(projectId)
  const isTaken = () => isProjectBusy(workspaceRoot) || store.readSet(projectId)?.draft !== null
  if (isTaken()) return refuse('Finish the current design draft before the imported canvases are read.')
  const pending = pendingCanvases(workspaceRoot)
  if (!pending.length) return { ok: true, canvases: 0, warnings: [] }

  const warnings: string[] = []
  try {
    const { canvases, isRewritten } = await readCanvases(workspaceRoot, pending, harness(), execute, warnings)
    if (!canvases && !isRewritten) return { ok: true, canvases, warnings }
    const late = 'A design turn started while the imported canvases were read; they are read again next time.'
    if (isTaken()) return refuse(late, warnings)
    const { screens: accepted } = store.requireSet(projectId)
    const screens = discoverImportedScreens(workspaceRoot, accepted, MEDIA.mobile)
    const projections = readAcceptedWorkspaceProjections(store, projectId)
    const documents = await checkpointDocumentsForScreens({
      workspaceRoot,
      projectId,
      screens,
      keep: ({ id, sourcePath }) => (pending.includes(sourcePath) ? undefined : projections.get(id)),
    })
    if (isTaken()) return refuse(late, warnings)
    commitWorkspace(store, projectId, {
      instruction: 'Imported canvases decomposed',
      receipt: JSON.stringify({
        schemaVersion: 1,
        kind: 'canvas-decomposition',
        pages: pending,
        canvases,
        warnings,
      }),
      reviewStatus: 'unreviewed',
      screens,
      ...documents,
    })
    return { ok: true, canvases, warnings }
  } catch (error) {
    return refuse(redactedFailure(error), warnings)
  }
}

async function readCanvases(
  workspaceRoot: string,
  fileNames: readonly string[],
  harness: string,
  execute: ExecutePreview,
  warnings: string[],
): Promise<{ canvases: number; isRewritten: boolean }> {
  const harnessFile = join(workspaceRoot, HARNESS_SCRIPT_PATH)
  mkdirSync(dirname(harnessFile), { recursive: true })
  writeFileSync(harnessFile, harness)
  const state = readCanvasState(workspaceRoot)
  let canvases = 0
  let isRewritten = false
  for (const fileName of fileNames) {
    const file = join(workspaceRoot, fileName)
    const page = readFileSync(file, 'utf8')
    const prepared = prepareCanvasPage(page, script => isClaudeHarnessFile(workspaceRoot, script))
    if (prepared !== page) {
      writeFileSync(file, prepared)
      isRewritten = true
    }
    const registry = await probeCanvas(canvasProbe(execute), workspaceRoot, fileName, state, warnings)
    if (registryHasArtboards(registry)) canvases++
  }
  return { canvases, isRewritten }
}
