import { readFileSync } from 'node:fs'
import { refreshCanvasHarness } from '../../workspace/canvases/pending.ts'
import type { StudioWorkspace } from '../studio-workspace.ts'

/** The script that draws imported canvases, read when an import first needs it. */
export function createCanvasHarness({ host, workspaceStore }: StudioWorkspace) {
  let source: string | undefined
  const read = () => {
    source ??= readFileSync(host.resources.canvasHarnessPath, 'utf8')
    return source
  }
  return {
    read,
    /** Gives an older import the harness of this version. */
    refresh: (projectId: string) => refreshCanvasHarness(workspaceStore.workspacePath(projectId), read()),
  }
}
