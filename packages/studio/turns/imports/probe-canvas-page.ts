import { isRecord } from '@shared/studio/record.ts'
import type { ExecutePreview } from '../../preview/preview.ts'
import { previewWorkspace } from '../../preview/preview-workspace.ts'
import { type CanvasProbe, isCanvasRegistrySections } from '../../workspace/canvases/registry.ts'

/** Runs an imported canvas page once, and has its harness tell which artboards it holds. */
export const canvasProbe =
  (execute: ExecutePreview): CanvasProbe =>
  async (workspaceRoot, sourcePath, state) => {
    const { probeResult } = await previewWorkspace(
      {
        workspaceRoot,
        sourcePath,
        canvasMode: { probe: true, ...(state !== undefined && { state }) },
        viewport: { width: 1440, height: 900, scale: 1 },
        vision: false,
        probe: 'window.__quorvaneCanvasRegistry',
      },
      execute,
    )
    const sections = isRecord(probeResult) ? probeResult.sections : undefined
    return isCanvasRegistrySections(sections) ? sections : undefined
  }
