import { setImmediate as nextTask } from 'node:timers/promises'
import { bundleWorkspaceEntry } from '../../bundle/bundle-workspace-entry.ts'
import { hasSourceContext } from '../../reference-context/source-context.ts'
import { validateTokenConformance } from '../../theme/conformance/validate.ts'
import type { ThemeRuntime } from '../../theme/runtime.ts'
import { canvasModeInput } from '../../workspace/canvases/canvas-mode.ts'
import { requireProject } from '../../workspace/store/require-project.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'
import { openAcceptedDesign } from '../context/accepted-design.ts'

/** The names of a project's accepted screens that have looks of their own. */
export async function screensOffTheme(
  store: WorkspaceStore,
  workspaceTheme: () => ThemeRuntime | null,
  projectId: string,
): Promise<string[]> {
  const set = requireProject(store, projectId)
  const { origin, screens } = set
  // These keep the looks of their source.
  if (origin || hasSourceContext(store, projectId)) return []
  const contract = workspaceTheme()
  const accepted = openAcceptedDesign(store, set)
  if (!contract || !accepted) return []
  const workspaceRoot = store.workspacePath(projectId)
  const names: string[] = []
  for (const screen of screens) {
    const { name, sourcePath } = screen
    try {
      const { inputPaths } = await bundleWorkspaceEntry({
        workspaceRoot,
        sourcePath,
        ...canvasModeInput(screen),
      })
      // What a draft has changed is told with the draft.
      const isAccepted = inputPaths.every(accepted.holds)
      if (isAccepted && validateTokenConformance({ workspaceRoot, inputPaths, contract }).length)
        names.push(name)
    } catch {
      // One that doesn't build has other troubles.
    }
    await nextTask()
  }
  return names
}
