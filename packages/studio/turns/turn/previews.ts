import { screenDevice, type WorkspaceScreen } from '@shared/studio/screen.ts'
import { WorkspaceBundleError } from '../../bundle/bundle-error.ts'
import { bundleWorkspaceEntry } from '../../bundle/bundle-workspace-entry.ts'
import { DEFAULT_HEIGHT, MAX_MEASURED_HEIGHT } from '../../design-import/imported-screens.ts'
import type { AcceptedDesign, ExecutePreview, PreviewResult } from '../../preview/preview.ts'
import { previewWorkspace } from '../../preview/preview-workspace.ts'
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
      const { sourcePath, width, height } = screen
      const device = screenDevice(screen)
      const render = (height: number, wishes: { vision: boolean; accepted?: AcceptedDesign }) =>
        previewWorkspace(
          {
            workspaceRoot,
            sourcePath,
            ...canvasModeInput(screen),
            viewport: { width, height },
            darkModeCheck: darkModeCheckFor(screens, sourcePath),
            ...(device && { device }),
            ...(theme && { theme }),
            ...(colorMode && { colorMode }),
            ...(signal && { signal }),
            ...wishes,
          },
          execute,
        )
      // Pictures of the dark are no test.
      if (colorMode) return { screen, preview: await render(height, { vision: true }) }
      const preview = await render(height, { vision: true, ...(accepted && { accepted }) })
      const first = firstHeight(screen)
      const hasGrown = height < MAX_MEASURED_HEIGHT && preview.metrics.height > height
      const { metrics } = hasGrown && first < height ? await render(first, { vision: false }) : preview
      const measured = Math.max(height, Math.min(metrics.height, MAX_MEASURED_HEIGHT))
      return { screen, preview: { ...preview, metrics: { ...preview.metrics, height: measured } } }
    }),
  )
  const faults = previews.flatMap(one => (one.status === 'rejected' ? [one.reason] : []))
  if (faults.length) throw togetherOf(faults)
  return previews.flatMap(one => (one.status === 'fulfilled' ? [one.value] : []))
}

/**
 * Pages of an import are rendered as tall as they were last measured. One that is as tall as its window and more would
 * gain that much with every turn, so that growth counts only in the window that the page was first measured in.
 */
const firstHeight = ({ artboard, height, viewport }: WorkspaceScreen): number =>
  artboard ? height : (viewport?.height ?? DEFAULT_HEIGHT)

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
