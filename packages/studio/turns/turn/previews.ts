import { screenDevice, type WorkspaceScreen } from '@shared/studio/screen.ts'
import { WorkspaceBundleError } from '../../bundle/bundle-error.ts'
import { bundleWorkspaceEntry } from '../../bundle/bundle-workspace-entry.ts'
import type { AcceptedDesign, ExecutePreview, PreviewResult } from '../../preview/preview.ts'
import { previewWorkspace } from '../../preview/preview-workspace.ts'
import { pictureHeight, wholeScreen } from '../../preview/whole-screen.ts'
import type { ThemeRuntime } from '../../theme/runtime.ts'
import { canvasModeInput } from '../../workspace/canvases/canvas-mode.ts'
import { darkModeCheckFor } from '../../workspace/screens/color-modes.ts'
import type { PreviewedScreen } from '../loop/diagnostics.ts'

export interface PreviewBatch {
  workspaceRoot: string
  screens: readonly WorkspaceScreen[]
  theme: ThemeRuntime | null
  colorMode?: 'dark'
  accepted?: AcceptedDesign
  /** Its pages are many and long: those that are as they were accepted, with all their files, are only built. */
  isImport?: boolean
  signal?: AbortSignal
}

export async function previewScreens(
  batch: PreviewBatch,
  execute: ExecutePreview,
): Promise<PreviewedScreen[]> {
  const { accepted, workspaceRoot, screens, theme, colorMode, signal } = batch
  const previews = await Promise.allSettled(
    screens.map(async screen => {
      const untouched = await builtUntouched(batch, screen)
      if (untouched) return { screen, preview: untouched }
      const { sourcePath } = screen
      const device = screenDevice(screen)
      const { viewport, whole } = wholeScreen(screen)
      const preview = await previewWorkspace(
        {
          workspaceRoot,
          sourcePath,
          ...canvasModeInput(screen),
          viewport,
          whole,
          vision: true,
          darkModeCheck: darkModeCheckFor(screens, sourcePath),
          ...(device && { device }),
          ...(theme && { theme }),
          // Pictures of the dark are no test.
          ...(colorMode ? { colorMode } : accepted && { accepted }),
          ...(signal && { signal }),
        },
        execute,
      )
      const height = pictureHeight(whole, preview.metrics.height)
      return { screen, preview: { ...preview, metrics: { ...preview.metrics, height } } }
    }),
  )
  const faults = previews.flatMap(one => (one.status === 'rejected' ? [one.reason] : []))
  if (faults.length) throw togetherOf(faults)
  return previews.flatMap(one => (one.status === 'fulfilled' ? [one.value] : []))
}

/** The author mends all screens at once: the first that doesn't build must not hide the others. */
function togetherOf([first, ...others]: unknown[]): unknown {
  if (!(first instanceof WorkspaceBundleError)) return first
  const more = others.flatMap(other => (other instanceof WorkspaceBundleError ? other.diagnostics : []))
  return new WorkspaceBundleError(first.message, [...first.diagnostics, ...more])
}

/** Nothing for a screen that has to be looked at. */
async function builtUntouched(
  { accepted, colorMode, isImport, workspaceRoot }: PreviewBatch,
  screen: WorkspaceScreen,
): Promise<PreviewResult | undefined> {
  if (colorMode || !isImport || !accepted) return undefined
  const { sourcePath, width, height } = screen
  const { document, inputPaths } = await bundleWorkspaceEntry({
    workspaceRoot,
    sourcePath,
    ...canvasModeInput(screen),
  })
  if (![...inputPaths, ...accepted.partsOf(sourcePath)].every(accepted.holds)) return undefined
  return {
    ok: true,
    sourcePath,
    document,
    tokenErrors: [],
    domOutline: '',
    consoleErrors: [],
    assetErrors: [],
    metrics: { nodes: 0, width, height, loadMs: 0 },
  }
}
