import { hasSourceContext } from '../../reference-context/source-context.ts'
import type { ThemeRuntime, ThemeStyles } from '../../theme/runtime.ts'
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
    /**
     * What a project's screens are shown in. One that recreates a product has all of its own. One that was imported, or
     * designs against references, was drawn and judged without the theme: names that both use mean its own values.
     */
    themeFor(projectId: string): ThemeStyles | null {
      const origin = workspaceStore.readSet(projectId)?.origin
      const theme = origin === 'code' ? null : workspaceTheme()
      const hasOwnLook = origin === 'import' || hasSourceContext(workspaceStore, projectId)
      return theme && hasOwnLook ? { revision: theme.revision, css: theme.fontCss } : theme
    },
  }
}
