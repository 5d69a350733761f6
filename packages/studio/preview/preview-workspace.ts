import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { resolveDevicePresentation } from '@shared/studio/device-presentation.ts'
import { bundleWorkspaceEntry, type WorkspaceBundle } from '../bundle/bundle-workspace-entry.ts'
import { presentDeviceDocument } from '../chrome/device-document.ts'
import { insertFirstInHead } from '../html/tags.ts'
import { pathInside } from '../redaction/redact.ts'
import type { TokenConformanceDiagnostic } from '../theme/conformance/diagnostic.ts'
import type { EarlierSources } from '../theme/conformance/earlier-sources.ts'
import { validateTokenConformance } from '../theme/conformance/validate.ts'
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
    ? conformanceOf(bundle, `${theme.revision} ${theme.earlier?.id}`, () =>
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
  const result = await execute({ ...wishes, document, sourcePath, workspaceRoot, viewport, colorMode })
  return theme?.earlier && isUnchanged(workspaceRoot, bundle.inputPaths, theme.earlier)
    ? { ...result, isAccepted: true }
    : result
}

function isUnchanged(workspaceRoot: string, files: readonly string[], earlier: EarlierSources): boolean {
  return files.every(file => {
    const own = pathInside(workspaceRoot, file)
    const path = join(workspaceRoot, own ?? '')
    // Modules of the studio itself lie elsewhere.
    return !own || !existsSync(path) || readFileSync(path, 'utf8') === earlier.textOf(own)
  })
}

const documentOf = derived<WorkspaceBundle, string>()
const conformanceOf = derived<WorkspaceBundle, TokenConformanceDiagnostic[]>()
