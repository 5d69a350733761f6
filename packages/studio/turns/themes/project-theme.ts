import { hasSourceContext } from '../../reference-context/source-context.ts'
import type { ThemeRuntime } from '../../theme/runtime.ts'
import type { StudioWorkspace } from '../studio-workspace.ts'

/**
 * In a layer, whatever the project says itself wins. On the canvas each screen’s own element is marked as dark too, and
 * what a page says of it beats the screen’s styles, layer or not: so only the page is told.
 */
const underneath = (theme: ThemeRuntime): ThemeRuntime => ({
  ...theme,
  css: `@layer {\n${theme.css.replace(/^\[data-theme=/gm, ':root$&')}\n}`,
})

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
    themeFor(projectId: string) {
      const { handoff, origin } = workspaceStore.readSet(projectId) ?? {}
      if (origin === 'code') return null
      const theme = workspaceTheme()
      // An initiative's design has a copy of the theme under the same names, and changes that. Opened from its hand-off,
      // as on the founder's other computer, it has no frozen references.
      return theme && (handoff || hasSourceContext(workspaceStore, projectId)) ? underneath(theme) : theme
    },
  }
}
