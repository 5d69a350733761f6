/*
 * Assembles the stores, theme authority and theme compiler of one workspace over the studio folder
 * inside its root. The authority works on the same studio store that is returned, and a theme
 * written there is reported with this workspace's slug. The workspace's identity is spread into
 * the result, so whoever holds it can still ask isCurrent.
 */
import { randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import path from 'node:path'
import {
  type ActiveTheme,
  compileThemeRuntime,
  createThemeAuthority,
  type StudioHost,
  StudioStore,
  storedThemeReliedOn,
  WorkspaceStore,
} from '@quorvane/studio'
import type { WorkspaceIdentity } from './studio-services.ts'

export type StudioServices = ReturnType<typeof buildWorkspaceStudio>

/** The studio stores and services of one workspace, over its own folder. */
export function buildWorkspaceStudio(
  workspace: WorkspaceIdentity,
  { host, onThemeWritten }: { host: StudioHost; onThemeWritten(workspaceSlug: string): void },
) {
  const { workspaceRoot, workspaceSlug } = workspace
  const folder = path.join(workspaceRoot, 'studio')
  const studioStore = new StudioStore(folder, { onThemeWritten: () => onThemeWritten(workspaceSlug) })
  const workspaceStore = new WorkspaceStore(folder)
  const themeAuthority = createThemeAuthority({
    store: studioStore,
    now: () => new Date().toISOString(),
    randomId: randomUUID,
    relyOnStoredTheme: () => storedThemeReliedOn(workspaceStore, workspaceSlug),
  })

  return {
    ...workspace,
    host,
    workspaceStore,
    studioStore,
    themeAuthorityFor(slug: string) {
      // The authority is bound to one folder, so another slug throws instead of getting this
      // workspace's theme.
      if (slug !== workspaceSlug) throw new Error('Foreign workspace.')
      return themeAuthority
    },
    // Assets are read synchronously from the studio store, by hash and extension, when the
    // compiler asks for them.
    compileTheme: (active: ActiveTheme) =>
      compileThemeRuntime(active, (sha256, extension) =>
        readFileSync(studioStore.themeAssetPath(sha256, extension)),
      ),
  }
}
