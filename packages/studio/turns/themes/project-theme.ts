import type { ThemeRuntime } from '../../theme/runtime.ts'
import type { StudioWorkspace } from '../studio-workspace.ts'

/** Compiled once for each revision: it carries every font. */
export function createProjectThemes({ compileTheme, themeAuthority, workspaceStore }: StudioWorkspace) {
  let compiled: ThemeRuntime | undefined

  function workspaceTheme(): ThemeRuntime | null {
    const active = themeAuthority.active()
    if (!active) return null
    if (compiled?.revision !== active.metadata.revision) compiled = compileTheme(active)
    return compiled
  }

  return {
    workspaceTheme,
    /** A project that recreates a product from its code keeps the product's own styles. */
    themeFor: (projectId: string) =>
      workspaceStore.readSet(projectId)?.origin === 'code' ? null : workspaceTheme(),
  }
}
