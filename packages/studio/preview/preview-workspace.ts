import { resolveDevicePresentation } from '@shared/studio/device-presentation.ts'
import { bundleWorkspaceEntry, type WorkspaceBundle } from '../bundle/bundle-workspace-entry.ts'
import { presentDeviceDocument } from '../chrome/device-document.ts'
import { insertFirstInHead } from '../html/tags.ts'
import { type TokenConformanceDiagnostic, validateTokenConformance } from '../theme/conformance/validate.ts'
import { knowsDarkMode } from '../theme/dark-mode.ts'
import { applyColorMode, injectWorkspaceTheme } from '../theme/runtime.ts'
import { derived } from '../workspace/files/derived.ts'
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
  const isLightOnly = !knowsDarkMode(workspaceRoot, sourcePath)
  const page = readWorkspacePages(workspaceRoot).find(({ screens }) => screens.includes(sourcePath))
  const device = wanted ?? resolveDevicePresentation(sourcePath, viewport, page)
  const looks = JSON.stringify([theme?.revision, isLightOnly, colorMode, device, viewport, page?.name])
  const document = documentOf(bundle, looks, () => {
    const declared = isLightOnly
      ? insertFirstInHead(bundle.document, '<meta name="color-scheme" content="only light">')
      : bundle.document
    const themed = theme ? injectWorkspaceTheme(declared, theme) : declared
    return presentDeviceDocument(applyColorMode(themed, colorMode), device, viewport, page?.name)
  })

  const tokenErrors = theme
    ? conformanceOf(bundle, theme.revision, () =>
        validateTokenConformance({ workspaceRoot, inputPaths: bundle.inputPaths, contract: theme }),
      )
    : []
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

const documentOf = derived<WorkspaceBundle, string>()
const conformanceOf = derived<WorkspaceBundle, TokenConformanceDiagnostic[]>()
