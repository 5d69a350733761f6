import { setImmediate as nextTask } from 'node:timers/promises'
import { bundleWorkspaceEntry } from '../../bundle/bundle-workspace-entry.ts'
import { readNativeSourceContext } from '../../reference-context/source-context.ts'
import { validateTokenConformance } from '../../theme/conformance/validate.ts'
import type { ThemeRuntime } from '../../theme/runtime.ts'
import { canvasModeInput } from '../../workspace/canvases/canvas-mode.ts'
import { requireProject } from '../../workspace/store/require-project.ts'
import type { WorkspaceStore } from '../../workspace/store/workspace-store.ts'

/** The names of a project's screens that were drawn before the theme came and still have their own looks. */
export async function screensOffTheme(
  store: WorkspaceStore,
  workspaceTheme: () => ThemeRuntime | null,
  projectId: string,
): Promise<string[]> {
  const { origin, screens } = requireProject(store, projectId)
  // These keep the looks of their source.
  if (origin || readNativeSourceContext(store, projectId)) return []
  const contract = workspaceTheme()
  if (!contract) return []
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
      if (validateTokenConformance({ workspaceRoot, inputPaths, contract }).length) names.push(name)
    } catch {
      // One that doesn't build has other troubles.
    }
    await nextTask()
  }
  return names
}
