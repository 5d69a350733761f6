import { resolveDevicePresentation } from '@shared/studio/device-presentation.ts'
import { WorkspaceBundleError } from '../bundle/bundle-error.ts'
import { bundleWorkspaceEntry, type WorkspaceBundle } from '../bundle/bundle-workspace-entry.ts'
import { presentDeviceDocument } from '../chrome/device-document.ts'
import { insertFirstInHead } from '../html/tags.ts'
import { pathInside } from '../redaction/redact.ts'
import type { TokenConformanceDiagnostic } from '../theme/conformance/diagnostic.ts'
import { validateTokenConformance } from '../theme/conformance/validate.ts'
import { knowsDarkMode } from '../theme/dark-mode.ts'
import { applyColorMode, injectWorkspaceTheme } from '../theme/runtime.ts'
import { derived } from '../workspace/files/derived.ts'
import { readWorkspacePages } from '../workspace/pages/page-manifest.ts'
import { withoutEarlierFaults } from './earlier-faults.ts'
import type { AcceptedDesign, ExecutePreview, PreviewResult, WorkspacePreviewInput } from './preview.ts'

/** From a screen's source to its pictures, its faults and the document that was rendered. */
export async function previewWorkspace(
  input: WorkspacePreviewInput,
  execute: ExecutePreview,
): Promise<PreviewResult> {
  const { accepted, ...plain } = input
  const { workspaceRoot, theme, viewport, canvasMode, colorMode = 'light', device: wanted, ...wishes } = plain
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
  const render = (wanted: typeof wishes) =>
    execute({
      ...wanted,
      ...(accepted && { everyFinding: true }),
      ...{ document, sourcePath, workspaceRoot, viewport, colorMode },
    })
  const result = await render(wishes)
  if (!accepted) return result
  const isFaultless = result.ok && !result.checks?.findings.length
  const files = result.loadedFiles && [...bundle.inputPaths, ...result.loadedFiles]
  if (isFaultless || files?.every(file => isAccepted(accepted, workspaceRoot, file)))
    return withoutEarlierFaults(result, result)
  // Only a picture that is missing now could have been missing before.
  const vision = plain.vision && !result.screenshot
  const look = (wishes: { vision: boolean; watchMs?: number }) =>
    acceptedPreview(accepted, { ...plain, device, ...wishes }, execute)
  const before = await look({ vision, ...(plain.vision && { watchMs: 0 }) })
  const compared = withoutEarlierFaults(result, before)
  if (!before || (compared.ok && !compared.checks?.counts.blocking)) return compared
  // No two renders take the same time: before a change is blamed, the accepted screen gets as long as this one had.
  const watchMs = Math.min(Math.ceil(result.metrics.loadMs / 1000) * 1000, LONGEST_WATCH_MS)
  const longer = { vision: false, watchMs }
  const later = await look(longer)
  const blamed = withoutEarlierFaults(result, before, later)
  if (!blamed.checks?.counts.blocking) return blamed
  // A page that moves may have been caught on its way.
  return withoutEarlierFaults(result, before, later, await render({ ...wishes, ...longer }))
}

const LONGEST_WATCH_MS = 5000

function isAccepted(accepted: AcceptedDesign, workspaceRoot: string, file: string): boolean {
  const own = pathInside(workspaceRoot, file)
  // Modules of the studio itself lie elsewhere.
  return own === null || accepted.holds(own)
}

const acceptedPreviewOf = derived<AcceptedDesign, Promise<PreviewResult | undefined>>()

/** Nothing for a screen that the accepted design has nothing like, or can't build. */
async function acceptedPreview(
  accepted: AcceptedDesign,
  { signal, theme, ...given }: WorkspacePreviewInput,
  execute: ExecutePreview,
): Promise<PreviewResult | undefined> {
  const sourcePath = accepted.screenBehind(given.sourcePath)
  if (sourcePath === undefined) return undefined
  const wishes = { ...given, sourcePath }
  return acceptedPreviewOf(accepted, JSON.stringify([wishes, theme?.revision]), async () => {
    const workspaceRoot = await accepted.folder()
    const input = {
      ...wishes,
      workspaceRoot,
      everyFinding: true,
      ...(theme && { theme }),
      ...(signal && { signal }),
    }
    try {
      return await previewWorkspace(input, execute)
    } catch (error) {
      if (error instanceof WorkspaceBundleError) return undefined
      throw error
    }
  })
}

const documentOf = derived<WorkspaceBundle, string>()
const conformanceOf = derived<WorkspaceBundle, TokenConformanceDiagnostic[]>()
