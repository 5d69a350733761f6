import { resolveDevicePresentation } from '@shared/studio/device-presentation.ts'
import { bundleWorkspaceEntry } from '../bundle/bundle-workspace-entry.ts'
import { presentDeviceDocument } from '../chrome/device-document.ts'
import { insertFirstInHead } from '../html/tags.ts'
import { type TokenConformanceDiagnostic, validateTokenConformance } from '../theme/conformance/validate.ts'
import { knowsDarkMode } from '../theme/dark-mode.ts'
import { applyColorMode, injectWorkspaceTheme, type ThemeRuntime } from '../theme/runtime.ts'
import { readWorkspacePages } from '../workspace/pages/page-manifest.ts'
import type { ExecutePreview, PreviewResult, WorkspacePreviewInput } from './preview.ts'

/** From a screen's source to its pictures, its faults and the document that was rendered. */
export async function previewWorkspace(
  input: WorkspacePreviewInput,
  execute: ExecutePreview,
): Promise<PreviewResult> {
  const { workspaceRoot, theme, viewport, canvasMode, colorMode = 'light', device: wanted, ...wishes } = input
  const bundle = await bundleWorkspaceEntry({
    workspaceRoot,
    sourcePath: input.sourcePath,
    ...(canvasMode && { canvasMode }),
  })
  const { sourcePath } = bundle
  const declared = knowsDarkMode(workspaceRoot, sourcePath)
    ? bundle.document
    : insertFirstInHead(bundle.document, '<meta name="color-scheme" content="only light">')
  const themed = theme ? injectWorkspaceTheme(declared, theme) : declared
  const page = readWorkspacePages(workspaceRoot).find(({ screens }) => screens.includes(sourcePath))
  const device = wanted ?? resolveDevicePresentation(sourcePath, viewport, page)
  const document = presentDeviceDocument(applyColorMode(themed, colorMode), device, viewport, page?.name)

  const tokenErrors = theme ? conformanceOf(workspaceRoot, bundle.inputPaths, theme) : []
  if (tokenErrors.length)
    return {
      ok: false,
      sourcePath,
      document,
      tokenErrors,
      domOutline: '',
      consoleErrors: [],
      assetErrors: [],
      metrics: { nodes: 0, width: viewport.width, height: viewport.height, loadMs: 0 },
      reason: `${tokenErrors.length} token conformance errors`,
    }
  return execute({ ...wishes, document, sourcePath, workspaceRoot, viewport, colorMode })
}

// An unchanged screen keeps the very list of its inputs, and what was found in them.
const found = new WeakMap<string[], { revision: string; errors: TokenConformanceDiagnostic[] }>()

function conformanceOf(
  workspaceRoot: string,
  inputPaths: string[],
  theme: ThemeRuntime,
): TokenConformanceDiagnostic[] {
  const known = found.get(inputPaths)
  if (known?.revision === theme.revision) return known.errors
  const errors = validateTokenConformance({ workspaceRoot, inputPaths, contract: theme })
  found.set(inputPaths, { revision: theme.revision, errors })
  return errors
}
